import { type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import text from '../../theme/text.module.css'
import { graphicalControlTexts } from '../../widgets/graphical_controls/graphical_control_texts'
import { countChipsThatFit } from './count_chips_that_fit'
import styles from './wrap_counter_widget.module.css'

/** Shows as many chips on one line as fit, followed by the number of hidden chips. */
export function WrapCounterWidget({ children }: { readonly children: readonly ReactNode[] }) {
  const line = useRef<HTMLDivElement>(null)
  const [shown, setShown] = useState(children.length)
  // biome-ignore lint/correctness/useExhaustiveDependencies: new chips have different widths
  useLayoutEffect(() => {
    const box = line.current
    if (!box) return
    const measure = () => {
      const widths = [...box.children].map(child => child.getBoundingClientRect().width)
      const counter = widths.pop() ?? 0
      // Always show the first chip, truncated if necessary. Otherwise, the user might only see the number of hidden
      // chips.
      setShown(
        Math.max(countChipsThatFit(widths, box.getBoundingClientRect().width, counter), Math.min(1, widths.length)),
      )
    }
    const observer = new ResizeObserver(measure)
    for (const each of [box, ...box.children]) observer.observe(each)
    measure()
    return () => observer.disconnect()
  }, [children])

  const hidden = children.length - shown
  return (
    <div ref={line} className={styles.line}>
      {children.map((child, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: only their place counts here; the chips keep their own keys
        <div key={at} className={styles.chip} data-hidden={at >= shown} data-last={at === shown - 1}>
          {child}
        </div>
      ))}
      <span className={`${styles.counter} ${text.bodyLarge}`} data-hidden={hidden === 0}>
        {graphicalControlTexts.more(hidden || children.length)}
      </span>
    </div>
  )
}
