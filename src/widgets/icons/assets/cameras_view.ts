export {
  GalleryVertical as ItemView,
  List as ListView,
  ListTree as ListViewByGroups,
  Rows2 as ItemViewByGroups,
} from 'lucide-react'
