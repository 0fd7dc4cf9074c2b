export {
  Bookmark as IconBookmark,
  Pencil as IconEdit,
  Trash as IconDelete,
} from 'lucide-react'
