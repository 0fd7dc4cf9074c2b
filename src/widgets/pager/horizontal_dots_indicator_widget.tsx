import styles from './horizontal_dots_indicator_widget.module.css'

interface HorizontalDotsIndicatorWidgetProps {
  readonly currentIndex: number
  readonly count: number
}

const maxDots = 7

/**
 * Page indicator. If there are many pages, it only shows dots around the current one. Hidden from screen readers: the
 * label of the pages tells them the same.
 */
export function HorizontalDotsIndicatorWidget({ currentIndex, count }: HorizontalDotsIndicatorWidgetProps) {
  const shown = Math.min(count, maxDots)
  const first = Math.min(Math.max(currentIndex - Math.floor(shown / 2), 0), count - shown)
  return (
    <div className={styles.dots} aria-hidden="true">
      {Array.from({ length: shown }, (_, dot) => first + dot).map(page => {
        const size = dotSize(Math.abs(page - currentIndex))
        return (
          <span
            key={page}
            className={styles.dot}
            data-current={page === currentIndex}
            style={{ width: size, height: size }}
          />
        )
      })}
    </div>
  )
}

function dotSize(distance: number): number {
  return distance < 2 ? 12 : Math.max(12 - 4 * (distance - 1), 2)
}
