import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { Feedback } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import { firstSatelliteImageMonth } from '../../map_sdk/drawing/monthly_satellite_overlay_factory'
import { getMonthName } from '../../utils/date_formats'
import { showCustomDatePicker } from '../../widgets/pickers/custom_date_picker_dialog'
import { latestSatelliteMonth } from './map_layers'
import type { MapStyleBloc } from './map_style_bloc'

export const formatMonthAndYear = (month: { readonly month: number; readonly year: number }): string =>
  `${getMonthName(month)} ${month.year}`

export function useChooseSatelliteImageMonth(bloc: MapStyleBloc): () => Promise<void> {
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  return async () => {
    const latest = latestSatelliteMonth()
    const picked = await showCustomDatePicker(feedback, {
      calendarType: 'month',
      bounds: {
        first: Temporal.PlainDate.from({ ...firstSatelliteImageMonth, day: 1 }),
        last: latest.toPlainDate({ day: latest.daysInMonth }),
      },
      initialDate: bloc.layers.value.month.toPlainDate({ day: 1 }),
    })
    if (!picked) return
    bloc.selectMonth(picked.toPlainYearMonth())
    analytics.track('Map Monthly_Satellite_pick', { 'Selected Year and Month': formatMonthAndYear(picked) })
  }
}
