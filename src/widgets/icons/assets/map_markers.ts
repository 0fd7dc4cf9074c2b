export { Eye as Visibility } from 'lucide-react'
