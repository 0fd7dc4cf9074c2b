/*
 * Two rows of the gallery filter that restrict media by time of day and by date. Neither keeps
 * state: each reads the current values from `filter` and passes a changed copy to `onChange`, with
 * the other conditions kept. The time of day is asked for in two dialogs, start and then end, and
 * is reported once both are known; chips set common periods in one tap. The dates come from a
 * single dialog. The steps are tracked under names that depend on `source`.
 */
import { CalendarRange, Clock } from 'lucide-react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { Feedback } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import type { FilterModel } from '../../models/gallery/filter_model'
import { BoundedDateRange, getCurrentPhoneDate } from '../../utils/calendar_periods'
import { formatDate, formatShortTimeOfDay, formatTimeOfDay, shouldUse12HourClock } from '../../utils/date_formats'
import {
  type FilterRowAnalyticsProperties,
  type FilterSource,
  trackFilterRowInteraction,
} from '../../widgets/filters/filter_analytics'
import { ChoiceChip } from '../../widgets/filters/filter_chip'
import { Icon } from '../../widgets/icons/icon'
import { type TimeOfDayDialogOptions, TimeOfDayDialogPicker } from '../../widgets/pickers/time_dialogs'
import { SettingRow } from '../../widgets/setting_rows/setting_row'
import { DateRangeDialog } from './date_range_dialog'
import { QuickFilterChips } from './filter_rows'
import { galleryFilterTexts as texts } from './gallery_filter_texts'

interface TimeFilterProps {
  readonly filter: FilterModel
  readonly source: FilterSource
  readonly onChange: (filter: FilterModel) => void
}

const time = (text: string) => Temporal.PlainTime.from(text)

/**
 * Neighbouring periods share their limit: 11:00 ends the morning and starts midday. A chip is on
 * only if both times match exactly, so two chips are never on together.
 */
const partsOfDay = [
  { name: texts.morning, startTime: time('05:00'), endTime: time('11:00') },
  { name: texts.midday, startTime: time('11:00'), endTime: time('16:00') },
  { name: texts.evening, startTime: time('16:00'), endTime: time('22:00') },
] as const

/**
 * The earliest and the latest time of day that can be selected. A period can't include midnight, since the server
 * doesn't support this.
 */
const dayStart = time('00:00')
const dayEnd = time('23:59')

/** Restricts media to a time of day, by the cameras' clocks. */
export function TimeOfTheDayPickerWidget({ filter, source, onChange }: TimeFilterProps) {
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  const { startTime, endTime } = filter
  // Takes the times as an argument, because during the dialogs the chosen ones aren't in `filter`
  // yet.
  const track = (step: 'Start' | 'End', how: 'Save' | 'Cancel' | 'Default', times: Times) =>
    trackFilterRowInteraction(analytics, source, 'timeOfDay', ...getTimeStepAnalytics(source, step, how, times))

  // Without arguments, this removes the restriction, since both times become undefined.
  const set = (start?: Temporal.PlainTime, end?: Temporal.PlainTime) => {
    // From 00:00 to 23:59 is stored as no restriction, so the row shows the text for all times. If
    // just one of them is at the end of the day, as in 00:00 to 10:00, both are kept.
    const isWholeDay = start?.equals(dayStart) && end?.equals(dayEnd)
    onChange({ ...filter, startTime: isWholeDay ? undefined : start, endTime: isWholeDay ? undefined : end })
  }
  // Resolves to the chosen time, or to undefined if the caller should stop. Choosing the default
  // clears the filter right here. Saving isn't tracked here, since only the caller knows both
  // times.
  const askForTime = async (step: 'Start' | 'End', options: TimeOfDayDialogOptions) => {
    const chosen = await feedback.dialog(
      TimeOfDayDialogPicker,
      { ...options, use12HourFormat: shouldUse12HourClock() },
      { closesOnOutsideTap: false },
    )
    if (chosen instanceof Temporal.PlainTime) return chosen
    track(step, chosen === 'default' ? 'Default' : 'Cancel', filter)
    if (chosen === 'default') set()
    return undefined
  }
  const open = async () => {
    trackFilterRowInteraction(analytics, source, 'timeOfDay', '')
    const start = await askForTime('Start', { title: texts.filterTimeOfDayStart, initialTime: startTime })
    // Covers cancelling as well as the default, which has already cleared the filter.
    if (!start) return
    track('Start', 'Save', { startTime: start })
    const isTooEarly = (end: Temporal.PlainTime) => Temporal.PlainTime.compare(end, start) < 0
    // The former end is offered again only if it still fits. With 05:00 to 11:00 and a new start
    // of 12:00, the dialog opens at 23:59 instead.
    const end = await askForTime('End', {
      title: texts.filterTimeOfDayEnd,
      initialTime: endTime && !isTooEarly(endTime) ? endTime : dayEnd,
      confirmLabel: texts.actionSave,
      // An end equal to the start is accepted, because only earlier times compare below zero.
      validate: chosen => (isTooEarly(chosen) ? texts.filterTimeTooEarly(formatTimeOfDay(start)) : undefined),
    })
    // Cancelling the second dialog also discards the new start, so the filter never gets one half
    // of a period.
    if (!end) return
    track('End', 'Save', { startTime: start, endTime: end })
    set(start, end)
  }
  return (
    <div>
      <SettingRow
        name={texts.filterTimeOfDay}
        value={startTime || endTime ? spanText(startTime, endTime, ' – ') : texts.all}
        lead={<Icon of={Clock} />}
        testId="filter_timeOfDay"
        onOpen={() => void open()}
      />
      <QuickFilterChips name={texts.filterTimeOfDay}>
        {partsOfDay.map(part => {
          // Wrapped in `Boolean`, since the comparison gives undefined if a time isn't set.
          const isOn = Boolean(startTime?.equals(part.startTime) && endTime?.equals(part.endTime))
          const choose = () => {
            // A chip sets both times at once, so it is tracked like the end step, the one that
            // completes a period.
            track('End', 'Save', part)
            set(part.startTime, part.endTime)
          }
          // Tapping a chip that is on clears the time of day.
          return <ChoiceChip key={part.name} label={part.name} isOn={isOn} onChange={isOn ? () => set() : choose} />
        })}
      </QuickFilterChips>
    </div>
  )
}

type Times = Pick<FilterModel, 'startTime' | 'endTime'>

/**
 * Returns the name of the step and the properties for an analytics event about the filter's time of day. On the heat
 * map, the name also tells whether the user was choosing the start or the end.
 */
function getTimeStepAnalytics(
  source: FilterSource,
  step: string,
  how: string,
  { startTime, endTime }: Times,
): [string, FilterRowAnalyticsProperties] {
  // The start step passes no end when saving, so this is the time that was just chosen in either
  // step.
  const picked = endTime ?? startTime
  const onMap = how === 'Save' && picked ? { [`${step} Time`]: plainTime(picked) } : {}
  // Left out for the default, since the period that is passed then is the one being cleared.
  const chosen = how === 'Default' ? undefined : spanText(startTime, endTime)
  const isFirst = step === 'Start' && how === 'Save'
  // Saving the start gives "Start Time_Save" on the map and "Next" elsewhere. Saving the end gives
  // "End Time_Save" or "Save".
  return [source === 'cameraMap' ? `${step} Time_${how}` : isFirst ? 'Next' : how, { chosen, onMap }]
}

/** Formats a time of day as "7:05 PM". */
const plainTime = (time: Temporal.PlainTime) => formatShortTimeOfDay(time, true).toUpperCase()

function spanText(start?: Temporal.PlainTime, end?: Temporal.PlainTime, dash = ' - '): string {
  // A missing time becomes an empty string but the dash stays, so a start alone reads as
  // open-ended.
  return [start, end].map(each => (each ? formatTimeOfDay(each) : '')).join(dash)
}

/**
 * The first day that users can select, unless the page sets another one. It is earlier than any photo of a trail
 * camera.
 */
const firstDay = Temporal.PlainDate.from('2000-01-01')

/** Restricts media to a range of dates, including the whole last day. */
export function DateTimePickerWidget(props: TimeFilterProps & { readonly startDate?: Temporal.PlainDate | undefined }) {
  const { filter, source, onChange, startDate = firstDay } = props
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  const { startDate: from, endDate: to } = filter
  // Needs both dates; otherwise the row shows no restriction and the dialog starts without a
  // range. The times are dropped, so the stored end of 23:59:59 becomes its day again.
  const range = from && to && new BoundedDateRange(from.toPlainDate(), to.toPlainDate())
  const open = async () => {
    trackFilterRowInteraction(analytics, source, 'date', '')
    // Read each time the dialog opens, so a page that stays open past midnight offers the new day
    // too.
    const bounds = { first: startDate, last: getCurrentPhoneDate() }
    const chosen = await feedback.dialog(DateRangeDialog, { bounds, range }, { closesOnOutsideTap: false })
    // Cancelling gives no value and is just tracked, whereas `clear` also removes the dates from
    // the filter.
    if (!chosen || chosen === 'clear') {
      trackFilterRowInteraction(analytics, source, 'date', chosen ?? 'cancel')
      if (chosen) onChange({ ...filter, startDate: undefined, endDate: undefined, type: undefined })
      return
    }
    const properties = { chosen: `${formatDate(chosen.start)}-${formatDate(chosen.end)}` }
    trackFilterRowInteraction(analytics, source, 'date', 'save', properties)
    // Without a time, `toPlainDateTime` would give midnight and exclude nearly all of the last
    // day.
    const endDate = chosen.end.toPlainDateTime('23:59:59')
    // Like clearing, a new range also resets `type`, so a value set along with earlier dates
    // doesn't remain.
    onChange({ ...filter, startDate: chosen.startsAt, endDate, type: undefined })
  }
  return (
    <SettingRow
      name={texts.filterDate}
      value={range ? `${formatDate(range.start)} – ${formatDate(range.end)}` : texts.all}
      lead={<Icon of={CalendarRange} />}
      testId="filter_date"
      onOpen={() => void open()}
    />
  )
}
