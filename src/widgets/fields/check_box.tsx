import text from '../../theme/text.module.css'
import styles from './check_box.module.css'
import marks from './marks.module.css'

interface CheckBoxProps {
  readonly label: string
  readonly isOn: boolean
  readonly onChange: (isOn: boolean) => void
}

/** A yes or no within a form. The words belong to the target. */
export function CheckBox({ label, isOn, onChange }: CheckBoxProps) {
  return (
    <label className={`${styles.row} ${text.bodyLarge}`}>
      <input
        type="checkbox"
        className={marks.check}
        checked={isOn}
        onChange={event => onChange(event.target.checked)}
      />
      {label}
    </label>
  )
}
