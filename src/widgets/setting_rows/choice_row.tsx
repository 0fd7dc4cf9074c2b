import { Feedback } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import { ChoiceDialog, type ChoiceDialogOptions } from '../frames/choice_dialog'
import { type EditableSettingProps, EditableSettingRow } from './editable_setting_row'

type Options<T> = Omit<ChoiceDialogOptions<T>, 'title' | 'value' | 'footer'>

/** Setting with a list of values, of which one is selected. */
export function ChoiceRow<T extends {}>(props: EditableSettingProps<T> & Options<T>) {
  const feedback = useDependency(Feedback)
  return (
    <EditableSettingRow
      {...props}
      edit={(value, panel) =>
        feedback.dialog(ChoiceDialog<T>, { ...props, title: props.name, value, footer: panel?.view }, lasting)
      }
    />
  )
}

/** Options for the dialog. A tap outside doesn't close it, since that would discard the selection. */
const lasting = { closesOnOutsideTap: false }
