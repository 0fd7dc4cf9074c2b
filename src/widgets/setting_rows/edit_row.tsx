import type { ReactNode } from 'react'
import { isShallowEqual } from '../../kernel/state'
import { SettingRow } from './setting_row'
import { type Changing, useChange } from './use_change'

/** What a feature adds under an editor's own controls, such as the cameras that shall get the same value. */
export interface EditorPanel<T> {
  readonly view: (chosen: T | undefined) => ReactNode
  /** Called with what the user saves, also when it is the value that the row has already. */
  readonly onSave: (saved: T) => void
  readonly onCancel: () => void
}

export interface EditableProps<T> extends Changing<T> {
  readonly name: string
  readonly value: T | undefined
  /** Shown while there is no value, and where an editor starts then. */
  readonly defaultValue?: T | undefined
  readonly hint?: string | undefined
  readonly isEnabled?: boolean
  /** Made anew each time the editor opens. */
  readonly panel?: (() => EditorPanel<T> | undefined) | undefined
  /** For those who count what users do. */
  readonly onStep?: ((step: 'opened' | 'saved' | 'cancelled', saved?: T) => void) | undefined
  readonly testId?: string | undefined
}

interface EditRowProps<T> extends EditableProps<T> {
  readonly textOf: (value: T) => string
  /** Asks the user for another value: a dialog, a sheet or a page. Undefined when they leave it as it is. */
  readonly edit: (start: T | undefined, panel: EditorPanel<T> | undefined) => Promise<T | undefined>
}

/** A setting whose value is changed in an editor of its own. */
export function EditRow<T extends {}>(props: EditRowProps<T>) {
  const { name, value, defaultValue, hint, isEnabled = true, panel: makePanel, onStep, testId, textOf, edit } = props
  const { shown = defaultValue, isWaiting, refusal, change } = useChange(value, props)

  const open = async () => {
    onStep?.('opened')
    const panel = makePanel?.()
    const saved = await edit(shown, panel)
    if (saved === undefined) {
      panel?.onCancel()
      onStep?.('cancelled')
      return
    }
    onStep?.('saved', saved)
    const isNew = !isShallowEqual(saved, value)
    if (isNew) void change(saved)
    panel?.onSave(saved)
  }
  return (
    <SettingRow
      name={name}
      value={shown === undefined ? undefined : textOf(shown)}
      hint={hint}
      isWaiting={isWaiting}
      refusal={refusal}
      testId={testId}
      onOpen={isEnabled ? () => void open() : undefined}
    />
  )
}
