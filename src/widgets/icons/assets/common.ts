export { Camera as OndemandPhoto, CircleArrowUp as SystemUpgrade } from 'lucide-react'

export { TrailCamera as CameraInCircle, WeatherStation as WeatherStationInCircle } from '../device_icons'
