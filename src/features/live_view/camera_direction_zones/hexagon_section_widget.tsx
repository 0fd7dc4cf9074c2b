import styles from './hexagon_section_widget.module.css'

interface HexagonSectionWidgetProps {
  readonly count: number
  readonly selectedIndex: number
}

const corner = (at: number) => {
  const angle = (at * Math.PI) / 3 + Math.PI
  return `${(Math.cos(angle) * 9).toFixed(2)} ${(Math.sin(angle) * 9).toFixed(2)}`
}

/** Shows in which direction a rotating camera is looking. The directions are numbered clockwise from the left. */
export function HexagonSectionWidget({ count, selectedIndex }: HexagonSectionWidgetProps) {
  return (
    <svg className={styles.hexagon} viewBox="-9 -9 18 18" aria-hidden="true">
      {Array.from({ length: Math.min(count, 6) }, (_, section) => (
        <path
          key={corner(section)}
          d={`M0 0L${corner(section)}L${corner(section + 1)}Z`}
          data-selected={section === selectedIndex}
        />
      ))}
    </svg>
  )
}
