import { type KeyboardEvent, type ReactNode, useEffect, useRef } from 'react'
import { useDialogName } from './dialog_name'

interface SheetMenuProps {
  /** What is chosen here, for screen readers. */
  readonly label: string
  readonly className?: string | undefined
  /** Buttons with a role of `menuitem` or `menuitemradio`. */
  readonly children: ReactNode
}

/** A few choices that fill a sheet. The arrow keys go from one to the next. */
export function SheetMenu({ label, className, children }: SheetMenuProps) {
  const menu = useRef<HTMLDivElement>(null)
  useDialogName(label)
  useEffect(() => {
    const items = itemsOf(menu.current)
    const chosen = items.find(item => item.ariaChecked === 'true') ?? items[0]
    chosen?.focus({ preventScroll: true })
  }, [])
  const move = (event: KeyboardEvent) => {
    const items = itemsOf(menu.current)
    const at = items.indexOf(document.activeElement as HTMLElement)
    const next = { ArrowDown: at + 1, ArrowUp: at - 1, Home: 0, End: -1 }[event.key]
    if (next === undefined) return
    event.preventDefault()
    items.at(next % items.length)?.focus()
  }
  return (
    <div ref={menu} className={className} role="menu" tabIndex={-1} aria-label={label} onKeyDown={move}>
      {children}
    </div>
  )
}

const itemsOf = (menu: HTMLElement | null): HTMLElement[] => [
  ...(menu?.querySelectorAll<HTMLElement>('[role^="menuitem"]:not(:disabled)') ?? []),
]
