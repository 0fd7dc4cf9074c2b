import { useId } from 'react'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import text from '../../theme/text.module.css'
import { allowLineBreaksInEmailAddresses } from '../frames/breakable_text'
import { Button } from '../touch/button'
import { SettingErrorMessage } from './setting_row'
import styles from './setting_row.module.css'
import { type SettingChangeHandlers, useOptimisticSettingChange } from './use_optimistic_setting_change'

interface ActionRowProps extends Pick<SettingChangeHandlers<boolean>, 'explainLate'> {
  readonly name: string
  readonly value?: string | undefined
  /** A sentence about the state of the last request. */
  readonly hint?: string | undefined
  /** Label of the button, or of the action in progress. */
  readonly action: string
  /** Whether the device still has to carry out the last request. */
  readonly isPending?: boolean
  readonly onTap: () => Promise<unknown>
  readonly testId?: string
  readonly valueKey?: string
}

/** Row with a button for an action, such as erasing an SD card. */
export function ActionRow({
  name,
  value,
  hint,
  action,
  isPending = false,
  onTap,
  explainLate,
  testId,
  valueKey,
}: ActionRowProps) {
  const id = useId()
  const { isWaiting, errorMessage, change } = useOptimisticSettingChange(false, { onChange: onTap, explainLate })
  return (
    <div>
      <div className={styles.action}>
        <span className={styles.words}>
          {value && (
            <span className={text.bodyLarge} {...(valueKey && getTestIdAttributes(valueKey, { value }))}>
              {value}
            </span>
          )}
          <span id={id} className={value ? `${styles.second} ${text.bodyMedium}` : text.bodyLarge}>
            {allowLineBreaksInEmailAddresses(name)}
          </span>
          {hint && (
            <span id={`${id}_hint`} className={`${styles.second} ${text.bodyMedium}`}>
              {hint}
            </span>
          )}
        </span>
        <Button
          look="outlined"
          disabled={isPending}
          isWorking={isWaiting}
          aria-describedby={`${id} ${id}_hint ${id}_refusal`}
          data-testid={testId}
          onClick={() => void change(true)}
        >
          {action}
        </Button>
      </div>
      <SettingErrorMessage id={`${id}_refusal`} sentence={errorMessage} />
    </div>
  )
}
