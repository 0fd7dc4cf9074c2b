import { ArrowDown, ArrowDownToLine, ArrowUp, ArrowUpToLine } from 'lucide-react'
import type { DialogProps } from '../../kernel/feedback'
import text from '../../theme/text.module.css'
import { SheetMenu, SheetMenuItem } from '../frames/sheet_menu'
import { listReorderingTexts as texts } from './list_reordering_texts'
import styles from './move_list_item_sheet.module.css'

interface Place {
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

/** Sheet for moving an entry without dragging. Resolves to its new index. */
export function MoveListItemSheet({ argument, close }: DialogProps<Place, number>) {
  return (
    <SheetMenu label={texts.move(argument.name)}>
      <p className={`${styles.title} ${text.titleMedium}`} role="presentation">
        {texts.move(argument.name)}
      </p>
      {moves.map(({ move, icon, to }) => {
        const place = to(argument)
        const isPossible = place !== argument.at && place >= 0 && place < argument.count
        return (
          <SheetMenuItem
            key={move}
            icon={icon}
            label={texts.moves[move]}
            isDisabled={!isPossible}
            onTap={() => close(place)}
          />
        )
      })}
    </SheetMenu>
  )
}
