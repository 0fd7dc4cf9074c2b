export {
  Lock as LockClose,
  LockOpen,
} from 'lucide-react'
