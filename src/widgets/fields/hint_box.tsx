import { Info, X } from 'lucide-react'
import { type ReactNode, useId, useState } from 'react'
import text from '../../theme/text.module.css'
import { Icon } from '../icons/icon'
import { IconButton } from '../touch/button'
import { fieldTexts as texts } from './field_texts'
import styles from './hint_box.module.css'

interface HintBoxProps {
  readonly hint: string
  /** More information, which the user can show and hide with a button. */
  readonly details?: string | undefined
  /** The content that the hint belongs to, such as a setting row. */
  readonly children?: ReactNode
}

/** Box with a hint. */
export function HintBox({ hint, details, children }: HintBoxProps) {
  const [isOpen, setIsOpen] = useState(false)
  const id = useId()
  return (
    <div>
      {children}
      <div className={`${styles.box} ${text.bodyMedium}`}>
        <p>{hint}</p>
        {details ? (
          <IconButton
            icon={isOpen ? X : Info}
            className={styles.button}
            aria-label={isOpen ? texts.showLess : texts.showMore}
            aria-controls={id}
            onClick={() => setIsOpen(!isOpen)}
          />
        ) : (
          <span className={styles.sign}>
            <Icon of={Info} />
          </span>
        )}
        <p id={id} className={styles.details} hidden={!isOpen}>
          {details}
        </p>
      </div>
    </div>
  )
}
