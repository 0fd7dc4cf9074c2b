import { Check } from 'lucide-react'
import { type KeyboardEvent, type ReactNode, useEffect, useRef } from 'react'
import text from '../../theme/text.module.css'
import { Icon, type IconComponent } from '../icons/icon'
import { useDialogAccessibleName } from './dialog_accessible_name'
import styles from './sheet_menu.module.css'

interface SheetMenuProps {
  /** Label for screen readers. */
  readonly label: string
  /** `SheetMenuItem`s. */
  readonly children: ReactNode
}

/** Menu that fills a sheet. The arrow keys move from item to item. */
export function SheetMenu({ label, children }: SheetMenuProps) {
  const menu = useRef<HTMLDivElement>(null)
  useDialogAccessibleName(label)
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
    <div ref={menu} className={styles.menu} role="menu" tabIndex={-1} aria-label={label} onKeyDown={move}>
      {children}
    </div>
  )
}

interface SheetMenuItemProps {
  readonly icon: IconComponent
  readonly label: string
  /** Whether this item is the selected one, in a menu of options. */
  readonly isChosen?: boolean
  readonly isDisabled?: boolean
  /** `danger` is for actions that delete something. */
  readonly tone?: 'usual' | 'danger'
  readonly onTap: () => void
}

export function SheetMenuItem(props: SheetMenuItemProps) {
  const { icon, label, isChosen, isDisabled = false, tone = 'usual', onTap } = props
  const role = isChosen === undefined ? { role: 'menuitem' } : { role: 'menuitemradio', 'aria-checked': isChosen }
  return (
    <button
      type="button"
      {...role}
      className={`${styles.item} ${text.bodyLarge}`}
      data-tone={tone}
      disabled={isDisabled}
      onClick={onTap}
    >
      <Icon of={icon} />
      <span>{label}</span>
      {isChosen && <Icon of={Check} />}
    </button>
  )
}

const itemsOf = (menu: HTMLElement | null): HTMLElement[] => [
  ...(menu?.querySelectorAll<HTMLElement>('[role^="menuitem"]:not(:disabled)') ?? []),
]
