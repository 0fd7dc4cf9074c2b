export {
  Lightbulb as LightBulbEmojiIcon,
  TriangleExclamationPoint as WarningEmojiIcon,
} from 'lucide-react'
