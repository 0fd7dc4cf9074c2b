import { ArrowLeft } from 'lucide-react'
import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { commonTexts } from '../../kernel/common_texts'
import { useRouter } from '../../kernel/page_context'
import text from '../../theme/text.module.css'
import { Icon, type IconShape } from '../icons/icon'
import { Button, IconButton } from '../touch/button'
import styles from './app_bar.module.css'

interface AppBarProps {
  /** Written in capitals; readers hear a text as it is. */
  readonly title: ReactNode
  /** What people have named stays as they typed it. */
  readonly isName?: boolean
  /** Pages that can be left have an arrow; `false` takes it away. */
  readonly hasBack?: boolean
  readonly children?: ReactNode
}

/** The top of a page: the way back, its title, and its actions as children. */
export function AppBar({ title, isName = false, hasBack = true, children }: AppBarProps) {
  const router = useRouter()
  const bar = useRef<HTMLElement>(null)
  const width = useRef<HTMLSpanElement>(null)

  useLayoutEffect(() => makeRoom(bar.current))
  useLayoutEffect(() => {
    const watch = new ResizeObserver(() => makeRoom(bar.current))
    if (width.current) watch.observe(width.current)
    // Some titles change by themselves, such as the place of a photo among all.
    const words = bar.current?.querySelector('h1 > *')
    if (words) watch.observe(words)
    void document.fonts.ready.then(() => makeRoom(bar.current))
    return () => watch.disconnect()
  }, [])

  const isText = typeof title === 'string'
  return (
    <header ref={bar} className={styles.bar}>
      <span ref={width} className={styles.width} />
      {hasBack && (
        <IconButton icon={ArrowLeft} aria-label={commonTexts.actionBack} onClick={() => void router.maybePop()} />
      )}
      <h1 className={`${styles.title} ${text.titleLarge}`} aria-label={isText ? title : undefined}>
        {isName ? title : <span className={text.capitals}>{title}</span>}
      </h1>
      {children}
    </header>
  )
}

/** The title goes first: where it would be cut, the buttons give up their words, and then it takes a second line. */
function makeRoom(bar: HTMLElement | null): void {
  const title = bar?.querySelector('h1')
  if (!bar || !title) return
  bar.removeAttribute('data-tight')
  bar.toggleAttribute('data-tight', title.scrollWidth > title.clientWidth)
}

interface BarActionProps {
  readonly icon: IconShape
  readonly label: string
  readonly onTap: () => void
  readonly isDisabled?: boolean
  readonly testId?: string
}

/** An action of the page with its word, as long as the title leaves it room. */
export function BarAction({ icon, label, onTap, isDisabled = false, testId }: BarActionProps) {
  return (
    <Button className={styles.action} aria-label={label} disabled={isDisabled} data-testid={testId} onClick={onTap}>
      <Icon of={icon} />
      <span className={styles.word}>{label}</span>
    </Button>
  )
}
