import { X } from 'lucide-react'
import text from '../../theme/text.module.css'
import { IconButton } from '../touch/button'
import styles from './pop_up_message_widget.module.css'
import { stateTexts as texts } from './state_texts'

interface PopUpMessageProps {
  readonly message: string
  readonly onClose: () => void
}

/** Something to know about a page, until the user closes it. */
export function PopUpMessageWidget({ message, onClose }: PopUpMessageProps) {
  return (
    <div className={styles.strip}>
      <span className={text.bodySmall}>{message}</span>
      <IconButton icon={X} aria-label={texts.close} onClick={onClose} />
    </div>
  )
}
