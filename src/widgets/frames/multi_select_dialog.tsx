import { type ReactNode, useState } from 'react'
import type { DialogProps } from '../../kernel/feedback'
import { CheckboxRow } from '../fields/radio_and_checkbox_rows'
import styles from './choice_dialog.module.css'
import { dialogAndSheetTexts } from './dialog_and_sheet_texts'
import { EditorDialog } from './editor_dialog'

interface CheckBoxes<T> {
  readonly title: string
  readonly options: readonly T[]
  readonly value: readonly T[]
  readonly textOf: (option: T) => string
  readonly leadOf?: ((option: T) => ReactNode) | undefined
  /** Called each time the user selects or deselects something, before they save or cancel. */
  readonly onSelectionChanged?: ((selected: readonly T[]) => void) | undefined
}

/**
 * Dialog to select one or more values. When the user saves, it resolves to the selected values in the order of
 * `options`.
 */
export function MultiSelectDialog<T>({ argument, close }: DialogProps<CheckBoxes<T>, readonly T[]>) {
  const { title, options, value, textOf, leadOf, onSelectionChanged } = argument
  const [chosen, setChosen] = useState<ReadonlySet<T>>(() => new Set(value))
  const areAllOn = options.every(option => chosen.has(option))
  const isChanged = chosen.size !== new Set(value).size || value.some(option => !chosen.has(option))

  const select = (selected: ReadonlySet<T>) => {
    setChosen(selected)
    onSelectionChanged?.(options.filter(option => selected.has(option)))
  }
  const toggle = (option: T) => {
    const next = new Set(chosen)
    if (!next.delete(option)) next.add(option)
    select(next)
  }
  const toggleAll = () => select(new Set(areAllOn ? [] : options))
  return (
    <EditorDialog
      title={title}
      canSave={chosen.size > 0 && isChanged}
      onCancel={() => close()}
      onSave={() => close(options.filter(option => chosen.has(option)))}
    >
      <fieldset className={styles.options} aria-label={title}>
        <CheckboxRow
          label={dialogAndSheetTexts.selectAll}
          isStrong
          isOn={areAllOn}
          isPartlySelected={chosen.size > 0 && !areAllOn}
          onChange={toggleAll}
        />
        {options.map(option => (
          <CheckboxRow
            // Doesn't use the text as the key if the options are IDs: several cameras can have the same name.
            key={typeof option === 'object' ? textOf(option) : String(option)}
            label={textOf(option)}
            lead={leadOf?.(option)}
            isOn={chosen.has(option)}
            onChange={() => toggle(option)}
          />
        ))}
      </fieldset>
    </EditorDialog>
  )
}
