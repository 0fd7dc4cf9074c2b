import { type ReactNode, useId, useLayoutEffect, useRef, useState } from 'react'
import type { DialogProps } from '../../kernel/feedback'
import text from '../../theme/text.module.css'
import { RadioRow } from '../fields/option_row'
import styles from './choice_dialog.module.css'
import { EditorDialog } from './editor_dialog'

export interface Choice<T> {
  readonly title: string
  readonly description?: ReactNode
  readonly options: readonly T[]
  /** What is chosen at first, if anything. */
  readonly value: T | undefined
  readonly textOf: (option: T) => string
  /** A second line under an option. */
  readonly secondOf?: ((option: T) => string | undefined) | undefined
  /** What choosing an option would mean, told above all options once it is chosen. */
  readonly hintOf?: ((option: T) => string | undefined) | undefined
  readonly isAllowed?: ((option: T) => boolean) | undefined
  readonly testIdOf?: ((option: T) => string | undefined) | undefined
  /** Each choice on the way, before anything is saved. */
  readonly onChoose?: ((option: T) => void) | undefined
  /** What else there is to decide, under the options. */
  readonly footer?: ((chosen: T | undefined) => ReactNode) | undefined
}

/** Asks for one of several values. Gives it when the user saves. */
export function ChoiceDialog<T>({ argument, close }: DialogProps<Choice<T>, T>) {
  const { title, description, options, value, textOf, secondOf, hintOf, isAllowed, testIdOf, onChoose, footer } =
    argument
  const [chosen, setChosen] = useState(value)
  const name = useId()
  const list = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => showChosen(list.current), [])
  const hints = hintOf ? options.flatMap(option => ({ option, hint: hintOf(option) })) : []
  const choose = (option: T) => {
    setChosen(option)
    onChoose?.(option)
  }
  return (
    <EditorDialog title={title} onCancel={() => close()} onSave={() => close(chosen)}>
      {description}
      {hints.some(({ hint }) => hint) && (
        <div className={`${styles.hints} ${text.bodyMedium}`}>
          {hints.map(({ option, hint }) => (
            <span key={textOf(option)} data-shown={option === chosen}>
              {hint}
            </span>
          ))}
        </div>
      )}
      <div ref={list} className={styles.options} role="radiogroup" aria-label={title}>
        {options.map(option => (
          <RadioRow
            key={textOf(option)}
            name={name}
            label={textOf(option)}
            second={secondOf?.(option)}
            isOn={option === chosen}
            isDisabled={isAllowed?.(option) === false}
            testId={testIdOf?.(option)}
            onChoose={() => choose(option)}
          />
        ))}
      </div>
      {footer && <div className={styles.footer}>{footer(chosen)}</div>}
    </EditorDialog>
  )
}

/** A long list opens at what is chosen, with its neighbours around it. */
function showChosen(list: HTMLElement | null): void {
  const chosen = list?.querySelector<HTMLElement>('input:checked')?.closest('label')
  const isFarDown = list && chosen && chosen.offsetTop - list.offsetTop > innerHeight / 2
  if (isFarDown) chosen.scrollIntoView({ block: 'center' })
}
