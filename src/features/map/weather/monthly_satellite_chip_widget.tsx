import { CalendarDays, Info } from 'lucide-react'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { Feedback } from '../../../kernel/feedback'
import { marked } from '../../../kernel/labels'
import { useInstance } from '../../../kernel/page_context'
import { useValue } from '../../../kernel/state'
import { firstSatelliteMonth } from '../../../map_sdk/factories/monthly_satellite_overlay_factory'
import text from '../../../theme/text.module.css'
import { monthName } from '../../../utils/date_formats'
import { NoticeDialog } from '../../../widgets/frames/question_dialog'
import { Icon } from '../../../widgets/icons/icon'
import { showCustomDatePicker } from '../../../widgets/pickers/custom_date_picker_dialog'
import { IconButton } from '../../../widgets/touch/button'
import { latestSatelliteMonth } from '../map_layers'
import { MapStyleBloc } from '../map_style_bloc'
import styles from './map_weather.module.css'
import { mapWeatherTexts as texts } from './map_weather_texts'

/** Tells which month the photos from space show. A tap leads to the others. */
export function MonthlySatelliteChipWidget() {
  const bloc = useInstance(MapStyleBloc)
  const feedback = useInstance(Feedback)
  const analytics = useInstance(AnalyticsUseCase)
  const { style, month } = useValue(bloc.layers)
  if (style !== 'monthlySatellite') return null
  const nameOf = (month: { readonly month: number; readonly year: number }) => `${monthName(month)} ${month.year}`
  const choose = async () => {
    const latest = latestSatelliteMonth()
    const picked = await showCustomDatePicker(feedback, {
      calendarType: 'month',
      bounds: {
        first: Temporal.PlainDate.from({ ...firstSatelliteMonth, day: 1 }),
        last: latest.toPlainDate({ day: latest.daysInMonth }),
      },
      initialDate: month.toPlainDate({ day: 1 }),
    })
    if (!picked) return
    bloc.selectMonth(picked.toPlainYearMonth())
    analytics.track('Map Monthly_Satellite_pick', { 'Selected Year and Month': nameOf(picked) })
  }
  const explain = () =>
    feedback.dialog(NoticeDialog, {
      title: texts.monthlySatelliteDisclaimerTitle,
      message: texts.monthlySatelliteDisclaimerText,
    })
  return (
    <div className={`${styles.pill} ${text.labelLarge}`}>
      <button
        type="button"
        className={styles.part}
        onClick={() => void choose()}
        {...marked('cameraMap_month_chip', { says: texts.chooseMonth(nameOf(month)) })}
      >
        <Icon of={CalendarDays} size={20} />
        {nameOf(month)}
      </button>
      <IconButton icon={Info} aria-label={texts.monthlySatelliteChipInfo} onClick={() => void explain()} />
    </div>
  )
}
