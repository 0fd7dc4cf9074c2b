import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { Feedback } from '../../kernel/feedback'
import { useInstance } from '../../kernel/page_context'
import { CheckRow } from '../../widgets/fields/option_row'
import { type FilterRowName, type FilterSource, trackFilterRow } from '../../widgets/filters/filter_analytics'
import { ChoiceChip } from '../../widgets/filters/filter_chip'
import chips from '../../widgets/filters/filter_chip.module.css'
import type { Mark } from '../../widgets/filters/filter_parts'
import { CheckBoxDialog } from '../../widgets/frames/check_box_dialog'
import { Icon, type IconShape } from '../../widgets/icons/icon'
import { SettingRow } from '../../widgets/setting_rows/setting_row'
import styles from './filter_rows.module.css'
import { galleryFilterTexts as texts } from './gallery_filter_texts'

interface QuickLineProps {
  readonly name: string
  readonly children: ReactNode
}

/** Where the words of the rows begin. */
const startPx = 56

/** What is wanted most, to be had with one tap, under the row that offers everything. */
export function QuickLine({ name, children }: QuickLineProps) {
  const line = useRef<HTMLFieldSetElement>(null)
  // What is chosen already is seen at once, however far along the line it stands.
  useLayoutEffect(() => {
    const chosen = line.current?.querySelector<HTMLElement>('[aria-pressed="true"]')
    if (line.current && chosen) line.current.scrollLeft = chosen.offsetLeft - startPx
  }, [])
  return (
    <fieldset ref={line} className={`${chips.line} ${styles.quick}`} aria-label={name}>
      {children}
    </fieldset>
  )
}

interface ChoicesFilterProps<T> {
  readonly row: FilterRowName
  readonly source: FilterSource
  readonly name: string
  readonly icon: IconShape
  readonly options: readonly T[]
  /** None is all. */
  readonly chosen: readonly T[]
  readonly textOf: (option: T) => string
  /** For the line with several. */
  readonly shortTextOf?: (option: T) => string
  readonly leadOf?: (option: T) => ReactNode
  /** Each option can be chosen under the row as well. */
  readonly isQuick?: boolean
  /** What stands for an option there. */
  readonly marksOf?: (option: T) => readonly Mark[]
  /** Gets none when all are wanted. */
  readonly onChange: (chosen: readonly T[]) => void
}

/** Some of several things. Nothing is filtered as long as none, or all, are chosen. */
export function ChoicesFilter<T extends string | number>(props: ChoicesFilterProps<T>) {
  const {
    row,
    source,
    name,
    icon,
    options,
    chosen,
    textOf,
    shortTextOf = textOf,
    leadOf,
    isQuick,
    marksOf,
    onChange,
  } = props
  const feedback = useInstance(Feedback)
  const analytics = useInstance(AnalyticsUseCase)
  const isAll = chosen.length === 0 || options.every(option => chosen.includes(option))
  const change = (wanted: readonly T[]) => onChange(options.every(option => wanted.includes(option)) ? [] : wanted)

  const open = async () => {
    trackFilterRow(analytics, source, row, '')
    const boxes = { title: name, options, value: isAll ? options : chosen, textOf, leadOf }
    const wanted = await feedback.dialog(CheckBoxDialog<T>, boxes, { closesOnTapBeside: false })
    trackFilterRow(analytics, source, row, wanted ? 'Save' : 'Cancel', (wanted ?? chosen).map(String))
    if (wanted) change(wanted)
  }
  return (
    <div>
      <SettingRow
        name={name}
        value={isAll ? texts.all : chosen.map(shortTextOf).join(', ')}
        lead={<Icon of={icon} />}
        testId={`filter_${row}`}
        onOpen={options.length > 0 ? () => void open() : undefined}
      />
      {isQuick && options.length > 1 && (
        <QuickLine name={name}>
          {options.map(option => (
            <ChoiceChip
              key={option}
              label={textOf(option)}
              marks={marksOf?.(option)}
              isOn={!isAll && chosen.includes(option)}
              onChange={isOn => {
                const others = isAll ? [] : chosen.filter(each => each !== option)
                change(isOn ? options.filter(each => each === option || others.includes(each)) : others)
              }}
            />
          ))}
        </QuickLine>
      )}
    </div>
  )
}

interface SwitchFilterProps {
  readonly name: string
  readonly icon: IconShape
  readonly isOn: boolean
  readonly onChange: (isOn: boolean) => void
}

export function SwitchFilter({ name, icon, isOn, onChange }: SwitchFilterProps) {
  return <CheckRow label={name} lead={<Icon of={icon} />} isOn={isOn} onChange={onChange} />
}
