import { Feedback } from '../../kernel/feedback'
import { useInstance } from '../../kernel/page_context'
import { CheckBoxDialog } from '../frames/check_box_dialog'
import { type Choice, ChoiceDialog } from '../frames/choice_dialog'
import { type EditableProps, EditRow } from './edit_row'

type Options<T> = Omit<Choice<T>, 'title' | 'value' | 'footer'>

/** Setting with a list of values, of which one is selected. */
export function ChoiceRow<T extends {}>(props: EditableProps<T> & Options<T>) {
  const feedback = useInstance(Feedback)
  return (
    <EditRow
      {...props}
      edit={(value, panel) =>
        feedback.dialog(ChoiceDialog<T>, { ...props, title: props.name, value, footer: panel?.view }, lasting)
      }
    />
  )
}

interface ChoicesProps<T> extends Omit<EditableProps<readonly T[]>, 'panel'> {
  readonly options: readonly T[]
  readonly textOf: (option: T) => string
  /** For the row, where several stand side by side. */
  readonly shortTextOf?: (option: T) => string
  readonly onSelectAll?: () => void
}

/** A setting with a few fixed values, of which at least one holds. */
export function ChoicesRow<T>({ options, textOf, shortTextOf = textOf, onSelectAll, ...row }: ChoicesProps<T>) {
  const feedback = useInstance(Feedback)
  return (
    <EditRow
      {...row}
      textOf={chosen => chosen.map(shortTextOf).join(', ')}
      edit={(value = []) => {
        const isProposal = row.value === undefined
        const boxes = { title: row.name, options, value, textOf, onSelectAll, isProposal }
        return feedback.dialog(CheckBoxDialog<T>, boxes, lasting)
      }}
    />
  )
}

/** A tap beside the editor would lose what the user has just picked. */
const lasting = { closesOnTapBeside: false }
