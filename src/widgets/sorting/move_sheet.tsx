import { ArrowDown, ArrowDownToLine, ArrowUp, ArrowUpToLine } from 'lucide-react'
import type { DialogProps } from '../../kernel/feedback'
import text from '../../theme/text.module.css'
import { SheetMenu } from '../frames/sheet_menu'
import { Icon } from '../icons/icon'
import styles from './move_sheet.module.css'
import { sortingTexts as texts } from './sorting_texts'

export interface Place {
  readonly name: string
  readonly at: number
  readonly count: number
}

const moves = [
  { move: 'first', icon: ArrowUpToLine, to: () => 0 },
  { move: 'up', icon: ArrowUp, to: ({ at }: Place) => at - 1 },
  { move: 'down', icon: ArrowDown, to: ({ at }: Place) => at + 1 },
  { move: 'last', icon: ArrowDownToLine, to: ({ count }: Place) => count - 1 },
] as const

/** The way to sort for those who can't drag. Gives the new place. */
export function MoveSheet({ argument, close }: DialogProps<Place, number>) {
  return (
    <SheetMenu className={styles.moves} label={texts.move(argument.name)}>
      <p className={text.titleMedium} role="presentation">
        {texts.move(argument.name)}
      </p>
      {moves.map(({ move, icon, to }) => {
        const place = to(argument)
        const isPossible = place !== argument.at && place >= 0 && place < argument.count
        return (
          <button
            key={move}
            type="button"
            role="menuitem"
            className={`${styles.move} ${text.bodyLarge}`}
            disabled={!isPossible}
            onClick={() => close(place)}
          >
            <Icon of={icon} />
            {texts.moves[move]}
          </button>
        )
      })}
    </SheetMenu>
  )
}
