import { Fragment, type ReactNode, useLayoutEffect, useRef } from 'react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import type { AnalyticsProperties } from '../../diagnostics/product_analytics'
import { Feedback } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import type { FilterConditionIconProps } from '../../widgets/filters/active_filter_conditions'
import {
  type FilterRowAnalyticsProperties,
  type FilterRowKey,
  type FilterSource,
  trackFilterRowInteraction,
} from '../../widgets/filters/filter_analytics'
import { ChoiceChip, FilterChipIcons } from '../../widgets/filters/filter_chip'
import chips from '../../widgets/filters/filter_chip.module.css'
import { MultiSelectDialog } from '../../widgets/frames/multi_select_dialog'
import { Icon, type IconComponent } from '../../widgets/icons/icon'
import { SettingRow } from '../../widgets/setting_rows/setting_row'
import { ShaderProgressWidget } from '../../widgets/states/placeholders_and_shimmering_skeletons'
import styles from './filter_rows.module.css'
import { galleryFilterTexts as texts } from './gallery_filter_texts'
import { WrapCounterWidget } from './wrap_counter_widget'

interface QuickFilterChipsProps {
  readonly name: string
  readonly children: ReactNode
}

/** The left edge of the rows' text. The first selected chip is scrolled to this position. */
const startPx = 56

/** Chips for a filter's most common options, below the row that opens the full list. */
export function QuickFilterChips({ name, children }: QuickFilterChipsProps) {
  const line = useRef<HTMLFieldSetElement>(null)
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

/** Placeholder for a line of chips that is still loading, so that the rows below don't move. */
export function QuickFilterChipsSkeleton() {
  return (
    <ShaderProgressWidget>
      <div className={styles.coming} />
    </ShaderProgressWidget>
  )
}

interface SelectedFilterOptionsSummaryProps<T> {
  readonly options: readonly T[]
  readonly textOf: (option: T) => string
  /** Icons to show instead of the text. */
  readonly marksOf?: ((option: T) => readonly FilterConditionIconProps[]) | undefined
}

/** The selected options on one line: as many as fit, followed by the number of hidden ones. */
export function SelectedFilterOptionsSummary<T extends string | number>({
  options,
  textOf,
  marksOf,
}: SelectedFilterOptionsSummaryProps<T>) {
  return (
    <WrapCounterWidget>
      {options.map((option, at) =>
        marksOf ? (
          <span key={option} role="img" aria-label={textOf(option)}>
            <FilterChipIcons marks={marksOf(option)} />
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

interface MultipleChoiceFilterProps<T> {
  readonly row: FilterRowKey
  readonly source: FilterSource
  readonly name: string
  readonly icon: IconComponent
  readonly options: readonly T[]
  /** The selected options. Empty means no restriction. */
  readonly chosen: readonly T[]
  readonly textOf: (option: T) => string
  readonly leadOf?: (option: T) => ReactNode
  /** Icons that represent an option where space is limited. */
  readonly marksOf?: (option: T) => readonly FilterConditionIconProps[]
  /** Whether each option is also a chip below the row. */
  readonly hasQuickOptions?: boolean
  readonly analyticsOf?: (chosen: readonly T[]) => FilterRowAnalyticsProperties
  /** Analytics properties that are sent when the user opens this filter on the heat map. */
  readonly openingAnalytics?: AnalyticsProperties
  /** Called with an empty list if all options are selected. */
  readonly onChange: (chosen: readonly T[]) => void
}

/** A filter with several options. If none or all are selected, the filter has no effect. */
export function MultipleChoiceFilter<T extends string | number>(props: MultipleChoiceFilterProps<T>) {
  const { row, source, name, icon, options, chosen, textOf, leadOf, marksOf, hasQuickOptions, onChange } = props
  const { analyticsOf = (): FilterRowAnalyticsProperties => ({}), openingAnalytics } = props
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  const isAll = chosen.length === 0 || options.every(option => chosen.includes(option))
  const effective = isAll ? options : chosen
  const change = (selected: readonly T[]) => {
    const isUnrestricted = selected.length === 0 || options.every(option => selected.includes(option))
    trackFilterRowInteraction(analytics, source, row, 'Save', analyticsOf(isUnrestricted ? options : selected))
    onChange(isUnrestricted ? [] : selected)
  }
  const open = async () => {
    trackFilterRowInteraction(analytics, source, row, '', { onMap: openingAnalytics })
    let shown = effective
    const onSelectionChanged = (selected: readonly T[]) => {
      shown = selected
    }
    const dialogOptions = { title: name, options, value: effective, textOf, leadOf, onSelectionChanged }
    const selected = await feedback.dialog(MultiSelectDialog<T>, dialogOptions, { closesOnOutsideTap: false })
    if (selected) change(selected)
    else trackFilterRowInteraction(analytics, source, row, 'Cancel', { chosen: analyticsOf(shown).chosen })
  }
  return (
    <div>
      <SettingRow
        name={name}
        value={isAll ? texts.all : <SelectedFilterOptionsSummary options={chosen} textOf={textOf} marksOf={marksOf} />}
        lead={<Icon of={icon} />}
        testId={`filter_${row}`}
        onOpen={options.length > 0 ? () => void open() : undefined}
      />
      {hasQuickOptions && options.length > 1 && (
        <QuickFilterChips name={name}>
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
        </QuickFilterChips>
      )}
    </div>
  )
}
