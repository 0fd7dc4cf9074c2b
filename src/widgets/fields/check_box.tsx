import type { ReactNode } from 'react'
import text from '../../theme/text.module.css'
import styles from './check_box.module.css'
import marks from './selection_controls.module.css'

interface CheckBoxProps {
  /** May contain buttons. A tap on one of them doesn't change the check box. */
  readonly label: ReactNode
  readonly isOn: boolean
  /** Whether the user tried to continue without checking this required box. */
  readonly isMissing?: boolean
  readonly testId?: string
  readonly onChange: (isOn: boolean) => void
}

/** Check box of a form. A tap on the label works, too. */
export function CheckBox({ label, isOn, isMissing = false, testId, onChange }: CheckBoxProps) {
  return (
    <label className={`${styles.row} ${text.bodyLarge}`}>
      <input
        type="checkbox"
        className={marks.check}
        checked={isOn}
        aria-invalid={isMissing || undefined}
        onChange={event => onChange(event.target.checked)}
        data-testid={testId}
      />
      {label}
    </label>
  )
}
