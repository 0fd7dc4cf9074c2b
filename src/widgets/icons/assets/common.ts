export { Camera as OndemandPhoto, CircleArrowUp as SystemUpgrade } from 'lucide-react'

export { TrailCameraIcon as CameraInCircle, WeatherStationIcon as WeatherStationInCircle } from '../device_icons'
