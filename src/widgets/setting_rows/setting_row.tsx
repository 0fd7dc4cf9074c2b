import { ChevronRight, CircleAlert } from 'lucide-react'
import { type ReactNode, useId } from 'react'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import text from '../../theme/text.module.css'
import { allowLineBreaksInEmailAddresses } from '../frames/breakable_text'
import { Icon } from '../icons/icon'
import { Spinner } from '../touch/spinner'
import styles from './setting_row.module.css'

interface SettingRowProps {
  readonly name: string
  /** Value of the setting, shown above the name. */
  readonly value?: ReactNode
  /** A sentence that explains the setting or its current state. */
  readonly hint?: string | undefined
  /** Whether the hint describes a problem that the user should solve. */
  readonly isProblem?: boolean
  /** Called on a tap on the row. If undefined, the row is disabled and has no arrow. */
  readonly onOpen?: (() => void) | undefined
  readonly isWaiting?: boolean
  readonly errorMessage?: string | undefined
  /** Icon before the text. */
  readonly lead?: ReactNode
  readonly testId?: string | undefined
  /** Identifies the value for end-to-end tests, as in "settings_time_format|24 hours". */
  readonly valueKey?: string | undefined
}

/**
 * Setting with its value. A tap anywhere on the row opens the editor. Other rows in this folder are based on this one.
 */
export function SettingRow(props: SettingRowProps) {
  const {
    name,
    value,
    hint,
    isProblem = false,
    onOpen,
    isWaiting = false,
    errorMessage,
    lead,
    testId,
    valueKey,
  } = props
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
            <span
              id={`${id}_value`}
              className={text.bodyLarge}
              {...(valueKey && getTestIdAttributes(valueKey, { value: `${value}` }))}
            >
              {value}
            </span>
          )}
          <span id={`${id}_name`} className={value ? `${styles.second} ${text.bodyMedium}` : text.bodyLarge}>
            {allowLineBreaksInEmailAddresses(name)}
          </span>
          {hint && (
            <span id={`${id}_hint`} className={`${styles.second} ${text.bodyMedium}`} data-problem={isProblem}>
              {hint}
            </span>
          )}
        </span>
        <span className={styles.end}>{isWaiting ? <Spinner /> : onOpen && <Icon of={ChevronRight} />}</span>
      </button>
      <SettingErrorMessage id={`${id}_refusal`} sentence={errorMessage} />
    </div>
  )
}

/**
 * Error message below a setting. Always mounted, since screen readers only announce changes in existing live regions.
 */
export function SettingErrorMessage({ id, sentence }: { readonly id: string; readonly sentence: string | undefined }) {
  return (
    <p id={id} className={`${styles.refusal} ${text.bodyMedium}`} aria-live="polite">
      {sentence && <Icon of={CircleAlert} size={16} />}
      {sentence}
    </p>
  )
}
