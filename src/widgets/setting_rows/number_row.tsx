import { type ReactNode, useMemo, useState } from 'react'
import { type DialogProps, Feedback } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import { EditorDialog } from '../frames/editor_dialog'
import { PickerWheel, PickerWheels } from '../pickers/picker_wheel'
import { type EditableSettingProps, EditableSettingRow } from './editable_setting_row'
import { findNearestValidNumber, getValidNumbersInRange, type NumberRange } from './number_range'

interface NumberRowProps extends EditableSettingProps<number>, NumberRange {
  readonly description?: ReactNode
  readonly unit: string
  readonly longUnit?: string
}

/** Setting whose value is a number with a unit. */
export function NumberRow(props: NumberRowProps) {
  const { name, min, description, unit, longUnit = unit } = props
  const feedback = useDependency(Feedback)
  const values = getValidNumbersInRange(props)
  return (
    <EditableSettingRow
      {...props}
      textOf={value => `${value} ${unit}`}
      edit={(start = min, panel) => {
        const numbers = { name, values, value: findNearestValidNumber(values, start), description, unit: longUnit }
        return feedback.dialog(NumberDialog, { ...numbers, footer: panel?.view }, { closesOnOutsideTap: false })
      }}
    />
  )
}

interface Numbers {
  readonly name: string
  readonly values: readonly number[]
  readonly value: number
  readonly description: ReactNode
  readonly unit: string
  readonly footer: ((chosen: number) => ReactNode) | undefined
}

function NumberDialog({ argument, close }: DialogProps<Numbers, number>) {
  const { name, values, value, description, unit, footer } = argument
  const [chosen, setChosen] = useState(value)
  const items = useMemo(() => values.map(each => `${each} ${unit}`), [values, unit])
  return (
    <EditorDialog title={name} onCancel={() => close()} onSave={() => close(chosen)}>
      {description}
      <PickerWheels>
        <PickerWheel
          label={name}
          testId="settings_range_picker"
          items={items}
          index={values.indexOf(chosen)}
          onChange={index => setChosen(values[index] ?? chosen)}
        />
      </PickerWheels>
      {footer?.(chosen)}
    </EditorDialog>
  )
}
