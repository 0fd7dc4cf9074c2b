import text from '../../theme/text.module.css'
import byKeys from '../../widgets/frames/by_keys.module.css'
import styles from './things_on_map.module.css'

interface ThingOnMap {
  readonly id: string
  readonly label: string
  readonly isOpen?: boolean
}

interface ThingsOnMapProps {
  /** What they are, all together. */
  readonly label: string
  readonly things: readonly ThingOnMap[]
  /** Does what a tap on the drawn one does. */
  readonly onChoose: (id: string) => void
}

/** What is drawn on a map, for those who can't tap it: only ears and keys find this list. */
export function ThingsOnMap({ label, things, onChoose }: ThingsOnMapProps) {
  if (things.length === 0) return null
  return (
    <ul className={styles.list} aria-label={label}>
      {things.map(({ id, label, isOpen }) => (
        <li key={id}>
          <button
            type="button"
            className={`${byKeys.control} ${text.bodyMedium}`}
            aria-expanded={isOpen}
            onClick={() => onChoose(id)}
          >
            {label}
          </button>
        </li>
      ))}
    </ul>
  )
}
