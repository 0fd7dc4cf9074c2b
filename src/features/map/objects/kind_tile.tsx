import { marked } from '../../../kernel/labels'
import text from '../../../theme/text.module.css'
import styles from './kind_picker.module.css'
import { KindPicture } from './marker_picture'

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
      {...marked('marker_kind', { value: subtype })}
    >
      <KindPicture subtype={subtype} size={32} />
      <span className={text.bodySmall}>{label}</span>
    </button>
  )
}
