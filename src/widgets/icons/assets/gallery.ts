export {
  FastForward,
  Grid2x2 as GalleryViewMedium,
  Grid3x3 as GalleryViewSmall,
  Image as Standard,
  ImageOff as GalleryError,
  ImageOff as ThumbnailError,
  Images as GalleryEmpty,
  Info as DeletedMediaInfo,
  ListFilter as FilterIcon,
  Maximize as FullScreen,
  Minimize as FullScreenExit,
  Palette as Colorized,
  Pause,
  Play,
  Play as PlayIcon,
  Rewind as FastRewind,
  Sparkles as Enhanced,
  Square as GalleryViewLarge,
  SquareCheck as MultiselectEnabled,
  SquareDashed as MultiselectDisabled,
  Video as VideoIcon,
} from 'lucide-react'

export { Antler as BuckScoreBadge } from '../drawn_animal_icons'

export {
  Degrees180,
  Degrees360,
  Degrees360 as Photo360,
} from '../drawn_sign_icons'
