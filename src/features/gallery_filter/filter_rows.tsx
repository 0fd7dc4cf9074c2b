import { Fragment, type ReactNode, useLayoutEffect, useRef } from 'react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import type { Properties } from '../../diagnostics/product_analytics'
import { Feedback } from '../../kernel/feedback'
import { useInstance } from '../../kernel/page_context'
import { CheckRow } from '../../widgets/fields/option_row'
import {
  type FilterRowName,
  type FilterSource,
  type Told,
  trackFilterRow,
} from '../../widgets/filters/filter_analytics'
import { ChoiceChip, Marks } from '../../widgets/filters/filter_chip'
import chips from '../../widgets/filters/filter_chip.module.css'
import type { Mark } from '../../widgets/filters/filter_parts'
import { CheckBoxDialog } from '../../widgets/frames/check_box_dialog'
import { Icon, type IconShape } from '../../widgets/icons/icon'
import { SettingRow } from '../../widgets/setting_rows/setting_row'
import { ShaderProgressWidget } from '../../widgets/states/state_views'
import styles from './filter_rows.module.css'
import { galleryFilterTexts as texts } from './gallery_filter_texts'
import { WrapCounterWidget } from './wrap_counter_widget'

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

/** Keeps the place of a line that is on its way: no row moves away from under a finger. */
export function ComingLine() {
  return (
    <ShaderProgressWidget>
      <div className={styles.coming} />
    </ShaderProgressWidget>
  )
}

interface ChosenProps<T> {
  readonly options: readonly T[]
  readonly textOf: (option: T) => string
  /** Say it in place of the words. */
  readonly marksOf?: ((option: T) => readonly Mark[]) | undefined
}

/** What is chosen, on one line: as many as fit, and how many more there are. */
export function Chosen<T extends string | number>({ options, textOf, marksOf }: ChosenProps<T>) {
  return (
    <WrapCounterWidget>
      {options.map((option, at) =>
        marksOf ? (
          <span key={option} role="img" aria-label={textOf(option)}>
            <Marks marks={marksOf(option)} />
          </span>
        ) : (
          <Fragment key={option}>
            {textOf(option)}
            {at < options.length - 1 && <span className={styles.comma}>,</span>}
          </Fragment>
        ),
      )}
    </WrapCounterWidget>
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
  readonly leadOf?: (option: T) => ReactNode
  /** What stands for an option where there is little room. */
  readonly marksOf?: (option: T) => readonly Mark[]
  /** Each option can be chosen under the row as well. */
  readonly isQuick?: boolean
  /** What the app reports of a choice. */
  readonly toldOf?: (chosen: readonly T[]) => Told
  /** What the heat map reports when the row is opened. */
  readonly toldFirst?: Properties
  /** Gets none when all are wanted. */
  readonly onChange: (chosen: readonly T[]) => void
}

/** Some of several things. Nothing is filtered as long as none, or all, are chosen. */
export function ChoicesFilter<T extends string | number>(props: ChoicesFilterProps<T>) {
  const { row, source, name, icon, options, chosen, textOf, leadOf, marksOf, isQuick, onChange } = props
  const { toldOf = (): Told => ({}), toldFirst } = props
  const feedback = useInstance(Feedback)
  const analytics = useInstance(AnalyticsUseCase)
  const isAll = chosen.length === 0 || options.every(option => chosen.includes(option))
  const inForce = isAll ? options : chosen
  const change = (wanted: readonly T[]) => {
    const isNone = wanted.length === 0 || options.every(option => wanted.includes(option))
    trackFilterRow(analytics, source, row, 'Save', toldOf(isNone ? options : wanted))
    onChange(isNone ? [] : wanted)
  }
  const open = async () => {
    trackFilterRow(analytics, source, row, '', { onMap: toldFirst })
    const boxes = { title: name, options, value: inForce, textOf, leadOf }
    const wanted = await feedback.dialog(CheckBoxDialog<T>, boxes, { closesOnTapBeside: false })
    if (wanted) change(wanted)
    else trackFilterRow(analytics, source, row, 'Cancel', { chosen: toldOf(inForce).chosen })
  }
  return (
    <div>
      <SettingRow
        name={name}
        value={isAll ? texts.all : <Chosen options={chosen} textOf={textOf} marksOf={marksOf} />}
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
