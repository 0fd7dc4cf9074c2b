import { CalendarDays, CircleDotDashed, SlidersHorizontal } from 'lucide-react'
import { useEffect } from 'react'
import { useServerDataUpdates } from '../../cloud/use_server_data'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { useFeatureFlag } from '../../diagnostics/feature_flags/use_feature_flag'
import { UserSettingsUseCase } from '../../domain/session/user_settings_use_case'
import { Feedback } from '../../kernel/feedback'
import { createLazyComponent } from '../../kernel/lazy_component'
import { useDependency, useRouter } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import { useTimeDependentValue } from '../../kernel/use_time_dependent_value'
import { activeCriteriaCount } from '../../models/gallery/available_filters'
import type { FilterModel } from '../../models/gallery/filter_model'
import { heatMapCalendarPeriod, heatMapFiltersShow } from '../../models/gallery/heat_map_and_chart_filters'
import text from '../../theme/text.module.css'
import { BoundedDateRange, getCurrentPhoneDate } from '../../utils/calendar_periods'
import { convertChartPeriodForCalendar } from '../../utils/tracker_and_calendar_periods'
import { IconButton } from '../../widgets/touch/button'
import { Spinner } from '../../widgets/touch/spinner'
import { galleryFilterRoute } from '../gallery_filter/gallery_filter_routes'
import { CameraMapBloc } from './camera_map_bloc'
import { HeatMapBloc } from './heat_map_bloc'
import styles from './heat_map_controls.module.css'
import { isDeviceInHeatMap } from './heat_map_data'
import type { HeatMapPeriod } from './heat_map_period_dialog'
import { HeatmapFilterChipsWidget } from './heatmap_filter_chips'
import controls from './map_controls.module.css'
import { mapTexts as texts } from './map_texts'

const HeatMapPeriodDialog = createLazyComponent(() => import('./heat_map_period_dialog'))

/** Buttons that switch the heat map on and off, and change its filter and dates. */
export function HeatMapButtons() {
  const bloc = useDependency(HeatMapBloc)
  const map = useDependency(CameraMapBloc)
  const analytics = useDependency(AnalyticsUseCase)
  const router = useRouter()
  const choosePeriod = usePeriodChoice('Heat Map_Calendar')
  const isOffered = useFeatureFlag('heatMap')
  const userSettings = useDependency(UserSettingsUseCase)
  const settings = useObservableValue(userSettings.settings)
  useServerDataUpdates(settings ? undefined : userSettings.request)
  const hasCamera = useObservableValue(map.state, ({ cameras }) =>
    cameras.some(camera => camera.hasSubscription && isDeviceInHeatMap(camera)),
  )
  const { isOn, isLoading } = useObservableValue(bloc.state)
  const criteria = useObservableValue(bloc.filters.appliedFilter, ({ filter }) => activeCriteriaCount(filter))
  // If the last plan is paused while the heat map is on, the user still has to be able to switch it off.
  if (!isOn && (!hasCamera || !settings?.isHeatMapAvailable || !isOffered)) return null
  const toggle = () => {
    map.select(undefined)
    analytics.track('Heat Map', { heatMapEnable: bloc.toggle() ? 'On' : 'Off' })
  }
  const openFilter = () => {
    analytics.track('Heat Map_Filter')
    void router.push(galleryFilterRoute, { source: 'cameraMap', filters: heatMapFiltersShow })
  }
  return (
    <>
      <span className={`${controls.location} ${styles.flame}`}>
        <IconButton
          icon={CircleDotDashed}
          aria-label={texts.heatMap}
          aria-pressed={isOn}
          aria-busy={isLoading}
          onClick={toggle}
          {...getTestIdAttributes('cameraMap_heatmap_btn')}
        />
        {isLoading && <Spinner />}
        <small className={styles.beta}>{texts.beta}</small>
      </span>
      {isOn && (
        <span className={styles.filter}>
          <IconButton icon={SlidersHorizontal} aria-label={texts.filterHeatMap(criteria)} onClick={openFilter} />
          {criteria > 0 && (
            <span className={`${styles.count} ${text.labelSmall}`} aria-hidden="true">
              {criteria}
            </span>
          )}
        </span>
      )}
      {isOn && (
        <IconButton
          icon={CalendarDays}
          aria-label={texts.heatMapPeriod}
          onClick={() => void choosePeriod()}
          {...getTestIdAttributes('cameraMap_heatmap_calendar_btn')}
        />
      )}
    </>
  )
}

/** Names of the periods in analytics events. */
const periodNames = { day: 'Day', week: 'Week', month: 'Month', quarter: '3 Months' } as const

/** Shows the heat map's filter over the map while the heat map is on. */
export function HeatMapFilterBar() {
  const bloc = useDependency(HeatMapBloc)
  const choosePeriod = usePeriodChoice('Heat Map_Duration')
  const isOn = useObservableValue(bloc.state, ({ isOn }) => isOn)
  const today = useTimeDependentValue(getCurrentPhoneDate)
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs again each day
  useEffect(() => bloc.updateToday(), [bloc, today])
  if (!isOn) return null
  return (
    <div className={styles.chips}>
      <HeatmapFilterChipsWidget filters={bloc.filters} onDateTap={() => void choosePeriod()} />
    </div>
  )
}

/** Returns a function that lets the user choose the heat map's dates. */
function usePeriodChoice(event: 'Heat Map_Duration' | 'Heat Map_Calendar'): () => Promise<void> {
  const { filters } = useDependency(HeatMapBloc)
  const analytics = useDependency(AnalyticsUseCase)
  const feedback = useDependency(Feedback)
  return async () => {
    analytics.track(event)
    const chosen = await feedback.dialog(HeatMapPeriodDialog, periodOf(filters.appliedFilter.value.filter))
    if (!chosen) return analytics.track(`${event}_Date Filters_Back`)
    const { type, range } = chosen
    analytics.track(`${event}_Date Filters_Apply`, { type: periodNames[type] })
    const { filter } = filters.appliedFilter.value
    filters.applyFilter({ ...filter, type, startDate: range.startsAt, endDate: range.endsAt })
  }
}

function periodOf(filter: FilterModel): HeatMapPeriod {
  const start = filter.startDate?.toPlainDate() ?? getCurrentPhoneDate()
  const range = new BoundedDateRange(start, filter.endDate?.toPlainDate() ?? start)
  const type = filter.type ?? heatMapCalendarPeriod('day', range.startsAt, range.endsAt)
  return { type: convertChartPeriodForCalendar(type), range }
}
