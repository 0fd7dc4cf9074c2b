import type { ReactNode } from 'react'
import text from '../../theme/text.module.css'
import styles from './check_box.module.css'
import marks from './marks.module.css'

interface CheckBoxProps {
  /** Buttons in it act for themselves. */
  readonly label: ReactNode
  readonly isOn: boolean
  /** It has to be ticked to go on. */
  readonly isMissing?: boolean
  readonly testId?: string
  readonly onChange: (isOn: boolean) => void
}

/** A yes or no within a form. The words belong to the target. */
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
