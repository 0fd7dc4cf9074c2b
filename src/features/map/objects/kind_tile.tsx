import { testAttributes } from '../../../kernel/test_attributes'
import text from '../../../theme/text.module.css'
import styles from './kind_picker.module.css'
import { KindIcon } from './marker_icons'

interface KindTileProps {
  readonly subtype: string
  readonly label: string
  readonly isOn: boolean
  readonly onChoose: () => void
}

/** Button for a kind of marker, with its icon. */
export function KindTile({ subtype, label, isOn, onChoose }: KindTileProps) {
  return (
    <button
      type="button"
      className={styles.tile}
      aria-pressed={isOn}
      onClick={onChoose}
      {...testAttributes('marker_kind', { value: subtype })}
    >
      <KindIcon subtype={subtype} size={32} />
      <span className={text.bodySmall}>{label}</span>
    </button>
  )
}
