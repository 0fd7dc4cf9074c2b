import { CalendarRange, Clock } from 'lucide-react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { Feedback } from '../../kernel/feedback'
import { useInstance } from '../../kernel/page_context'
import type { FilterModel } from '../../models/gallery/filter_model'
import { formatDate, formatTimeOfDay, usesTwelveHours } from '../../utils/date_formats'
import { BoundedDateRange, phoneToday } from '../../utils/periods'
import { type FilterSource, trackFilterRow } from '../../widgets/filters/filter_analytics'
import { ChoiceChip } from '../../widgets/filters/filter_chip'
import { Icon } from '../../widgets/icons/icon'
import { TimeOfDayDialogPicker } from '../../widgets/pickers/time_dialogs'
import { SettingRow } from '../../widgets/setting_rows/setting_row'
import { DateRangeDialog } from './date_range_dialog'
import { QuickLine } from './filter_rows'
import { galleryFilterTexts as texts } from './gallery_filter_texts'

interface TimeFilterProps {
  readonly filter: FilterModel
  readonly source: FilterSource
  readonly onChange: (filter: FilterModel) => void
}

const time = (text: string) => Temporal.PlainTime.from(text)

/** When animals move, and when they rest. */
const partsOfDay = [
  { name: texts.morning, startTime: time('05:00'), endTime: time('11:00') },
  { name: texts.midday, startTime: time('11:00'), endTime: time('16:00') },
  { name: texts.evening, startTime: time('16:00'), endTime: time('22:00') },
] as const

/** Media taken between two times of day, by the cameras' clocks. */
export function TimeOfTheDayPickerWidget({ filter, source, onChange }: TimeFilterProps) {
  const feedback = useInstance(Feedback)
  const analytics = useInstance(AnalyticsUseCase)
  const { startTime, endTime } = filter
  const say = (start = startTime, end = endTime) =>
    start || end ? `${start ? formatTimeOfDay(start) : ''} – ${end ? formatTimeOfDay(end) : ''}` : texts.all
  const set = (start: Temporal.PlainTime | undefined, end: Temporal.PlainTime | undefined) =>
    onChange({ ...filter, startTime: start, endTime: end })

  const ask = async (title: string, initialTime: Temporal.PlainTime | undefined, confirmLabel?: string) => {
    const use12HourFormat = usesTwelveHours()
    const asked = { title, initialTime, use12HourFormat, ...(confirmLabel !== undefined && { confirmLabel }) }
    const chosen = await feedback.dialog(TimeOfDayDialogPicker, asked, { closesOnTapBeside: false })
    if (chosen instanceof Temporal.PlainTime) return chosen
    const isReset = chosen === 'default'
    trackFilterRow(analytics, source, 'timeOfDay', isReset ? 'Default' : 'Cancel', isReset ? undefined : say())
    if (isReset) set(undefined, undefined)
    return undefined
  }
  const open = async () => {
    trackFilterRow(analytics, source, 'timeOfDay', '')
    const start = await ask(texts.filterTimeOfDayStart, startTime)
    const end = start && (await ask(texts.filterTimeOfDayEnd, endTime, texts.actionSave))
    if (!end) return
    trackFilterRow(analytics, source, 'timeOfDay', 'Save', say(start, end))
    set(start, end)
  }
  return (
    <div>
      <SettingRow
        name={texts.filterTimeOfDay}
        value={say()}
        lead={<Icon of={Clock} />}
        testId="filter_timeOfDay"
        onOpen={() => void open()}
      />
      <QuickLine name={texts.filterTimeOfDay}>
        {partsOfDay.map(part => {
          const isOn = Boolean(startTime?.equals(part.startTime) && endTime?.equals(part.endTime))
          return (
            <ChoiceChip
              key={part.name}
              label={part.name}
              isOn={isOn}
              onChange={willBeOn => (willBeOn ? set(part.startTime, part.endTime) : set(undefined, undefined))}
            />
          )
        })}
      </QuickLine>
    </div>
  )
}

/** Trail cameras are younger than that. */
const firstDay = Temporal.PlainDate.from('2000-01-01')

/** Media of some days, from the first one's midnight to the last one's. */
export function DateTimePickerWidget(props: TimeFilterProps & { readonly startDate?: Temporal.PlainDate | undefined }) {
  const { filter, source, onChange, startDate = firstDay } = props
  const feedback = useInstance(Feedback)
  const analytics = useInstance(AnalyticsUseCase)
  const { startDate: from, endDate: to } = filter
  const range = from && to && new BoundedDateRange(from.toPlainDate(), to.toPlainDate())
  const open = async () => {
    trackFilterRow(analytics, source, 'date', '')
    const bounds = { first: startDate, last: phoneToday() }
    const chosen = await feedback.dialog(DateRangeDialog, { bounds, range }, { closesOnTapBeside: false })
    trackFilterRow(analytics, source, 'date', chosen === 'clear' ? 'Default' : chosen ? 'Save' : 'Cancel')
    if (!chosen) return
    const dates =
      chosen === 'clear'
        ? { startDate: undefined, endDate: undefined }
        : { startDate: chosen.startsAt, endDate: chosen.end.toPlainDateTime('23:59:59') }
    onChange({ ...filter, ...dates, type: undefined })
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
