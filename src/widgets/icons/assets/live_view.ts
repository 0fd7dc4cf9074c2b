export { CircleDot as StartRecord, CircleStop as StopRecord, Radio as LiveViewIcon } from 'lucide-react'
