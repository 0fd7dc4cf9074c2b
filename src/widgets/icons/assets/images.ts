export { Pointer as OndemandWatermark, Video as VideoWatermark } from 'lucide-react'

export {
  FourKMediaIcon as FourKWatermark,
  HighQualityMediaIcon as HqWatermark,
  Panorama180DegreesIcon as Watermark180,
  Panorama360DegreesIcon as Watermark360,
} from '../media_and_sky_icons'
