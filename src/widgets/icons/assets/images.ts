export { Pointer as OndemandWatermark, Video as VideoWatermark } from 'lucide-react'

export {
  Degrees180 as Watermark180,
  Degrees360 as Watermark360,
  FourK as FourKWatermark,
  HighQuality as HqWatermark,
} from '../media_and_sky_icons'
