export {
  EllipsisVertical as VerticalDots,
  Heart as FavoriteLine,
  LoaderCircle as BuckScoreLoading,
  Share2 as ShareDots,
  Target,
  Trash as Delete,
} from 'lucide-react'

export { FilledHeart as FavoriteFilled } from '../filled_icons'
