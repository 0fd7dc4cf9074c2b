import text from '../../theme/text.module.css'
import byKeys from '../../widgets/frames/by_keys.module.css'
import styles from './things_on_map.module.css'

interface ListedObject {
  readonly id: string
  readonly label: string
  readonly isOpen?: boolean
}

interface ObjectListProps {
  /** Name of the list for screen readers. */
  readonly label: string
  readonly things: readonly ListedObject[]
  /** Does the same as a tap on the object. */
  readonly onChoose: (id: string) => void
}

/** Lists objects on a map for users of screen readers and keyboards. Hidden from all others. */
export function ThingsOnMap({ label, things, onChoose }: ObjectListProps) {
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
