import { ChevronRight, CircleAlert } from 'lucide-react'
import { type ReactNode, useId } from 'react'
import text from '../../theme/text.module.css'
import { Icon } from '../icons/icon'
import { Ring } from '../touch/ring'
import styles from './setting_row.module.css'

interface SettingRowProps {
  /** What is set. */
  readonly name: string
  /** What it is set to. It stands above the name. */
  readonly value?: ReactNode
  /** What helps to decide, in a sentence. */
  readonly hint?: string | undefined
  /** The hint tells of something that needs the user. */
  readonly isProblem?: boolean
  /** Without it there is nothing to open, and the row has no arrow. */
  readonly onOpen?: (() => void) | undefined
  readonly isWaiting?: boolean
  readonly refusal?: string | undefined
  /** A small drawing before the words. */
  readonly lead?: ReactNode
  readonly testId?: string | undefined
}

/** A setting with its value. The whole row opens what changes it. The other rows of this family are made of it. */
export function SettingRow(props: SettingRowProps) {
  const { name, value, hint, isProblem = false, onOpen, isWaiting = false, refusal, lead, testId } = props
  const id = useId()
  return (
    <div>
      <button
        type="button"
        className={styles.row}
        data-lines={value || hint ? 2 : 1}
        data-testid={testId}
        disabled={!onOpen}
        aria-busy={isWaiting || undefined}
        aria-labelledby={`${id}_name ${id}_value`}
        aria-describedby={`${id}_hint ${id}_refusal`}
        onClick={isWaiting ? undefined : onOpen}
      >
        {lead}
        <span className={styles.words}>
          {value && (
            <span id={`${id}_value`} className={text.bodyLarge}>
              {value}
            </span>
          )}
          <span id={`${id}_name`} className={value ? `${styles.second} ${text.bodyMedium}` : text.bodyLarge}>
            {name}
          </span>
          {hint && (
            <span id={`${id}_hint`} className={`${styles.second} ${text.bodyMedium}`} data-problem={isProblem}>
              {hint}
            </span>
          )}
        </span>
        <span className={styles.end}>{isWaiting ? <Ring /> : onOpen && <Icon of={ChevronRight} />}</span>
      </button>
      <Refusal id={`${id}_refusal`} sentence={refusal} />
    </div>
  )
}

/** The region is always there: readers only tell of changes in one that they know. */
export function Refusal({ id, sentence }: { readonly id: string; readonly sentence: string | undefined }) {
  return (
    <p id={id} className={`${styles.refusal} ${text.bodyMedium}`} aria-live="polite">
      {sentence && <Icon of={CircleAlert} size={16} />}
      {sentence}
    </p>
  )
}
