import { EllipsisVertical } from 'lucide-react'
import type { ReactNode } from 'react'
import { Menu } from '../../../widgets/frames/menu'
import { IconButton } from '../../../widgets/touch/button'
import { Ring } from '../../../widgets/touch/ring'
import styles from './card_menu.module.css'

interface MenuProps {
  readonly label: string
  /** What was chosen is under way. */
  readonly isWorking: boolean
  readonly onOpen: () => void
  readonly children: ReactNode
}

/** What else can be done with what a card shows. A ring takes the place of its dots until that is done. */
export function CardMenu({ label, isWorking, onOpen, children }: MenuProps) {
  return (
    <span className={styles.menu} data-working={isWorking}>
      <Menu
        button={<IconButton icon={EllipsisVertical} aria-label={label} aria-disabled={isWorking || undefined} />}
        onOpen={onOpen}
        staysClosed={isWorking}
      >
        {children}
      </Menu>
      {isWorking && <Ring isAtOnce className={styles.ring} />}
    </span>
  )
}
