import { Minus, Plus } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { type DialogProps, Feedback } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import text from '../../theme/text.module.css'
import { TickSlider } from '../fields/tick_slider'
import { EditorDialog } from '../frames/editor_dialog'
import { IconButton } from '../touch/button'
import { type EditableSettingProps, EditableSettingRow } from './editable_setting_row'
import { findNearestValidNumber, getValidNumbersInRange, type NumberRange } from './number_range'
import { settingRowTexts as texts } from './setting_row_texts'
import styles from './slider_row.module.css'

interface SliderRowProps extends EditableSettingProps<number>, NumberRange {
  readonly description?: ReactNode
  readonly textOf: (value: number) => string
  /** Returns a longer text of a value, for the editor. */
  readonly longTextOf?: (value: number) => string
  /** Labels for the two ends of the slider, if the numbers alone mean nothing to the user. */
  readonly ends?: readonly [string, string]
}

/** Setting with a slider, such as the sensitivity of a sensor. */
export function SliderRow(props: SliderRowProps) {
  const { name, min, description, textOf, longTextOf = textOf, ends } = props
  const feedback = useDependency(Feedback)
  const values = getValidNumbersInRange(props)
  return (
    <EditableSettingRow
      {...props}
      edit={(start = min, panel) => {
        const scale = {
          name,
          values,
          value: findNearestValidNumber(values, start),
          description,
          textOf: longTextOf,
          ends,
        }
        return feedback.dialog(ScaleDialog, { ...scale, footer: panel?.view }, { closesOnOutsideTap: false })
      }}
    />
  )
}

interface Scale {
  readonly name: string
  readonly values: readonly number[]
  readonly value: number
  readonly description: ReactNode
  readonly textOf: (value: number) => string
  readonly ends: readonly [string, string] | undefined
  readonly footer: ((chosen: number) => ReactNode) | undefined
}

/** Dialog with a slider for large changes, and buttons that change the value by one step. */
function ScaleDialog({ argument, close }: DialogProps<Scale, number>) {
  const { name, values, value, description, textOf, ends, footer } = argument
  const [chosen, setChosen] = useState(value)
  const at = values.indexOf(chosen)
  const previousValue = values[at - 1]
  const nextValue = values[at + 1]
  return (
    <EditorDialog title={name} onCancel={() => close()} onSave={() => close(chosen)}>
      {description}
      <div className={styles.scale}>
        <div className={styles.value}>
          <IconButton
            icon={Minus}
            aria-label={texts.less}
            disabled={previousValue === undefined}
            onClick={() => setChosen(previousValue ?? chosen)}
          />
          <output className={text.headlineSmall}>{textOf(chosen)}</output>
          <IconButton
            icon={Plus}
            aria-label={texts.greater}
            disabled={nextValue === undefined}
            onClick={() => setChosen(nextValue ?? chosen)}
          />
        </div>
        <TickSlider label={name} values={values} value={chosen} onValue={setChosen} textOf={textOf} />
        {ends && (
          <div className={`${styles.ends} ${text.bodyMedium}`} aria-hidden="true">
            <span>{ends[0]}</span>
            <span>{ends[1]}</span>
          </div>
        )}
      </div>
      {footer?.(chosen)}
    </EditorDialog>
  )
}
