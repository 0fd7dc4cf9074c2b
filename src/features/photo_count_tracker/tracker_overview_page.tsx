import type { PageProps } from '../../kernel/route'
import text from '../../theme/text.module.css'
import { isSingleDayPeriod } from '../../utils/tracker_and_calendar_periods'
import { TemperatureFormatter } from '../../utils/units'
import { ModeBanner } from '../../widgets/frames/demo_mode_banner'
import { PageFrame } from '../../widgets/frames/page_frame'
import { useBackNavigationAnalytics } from '../../widgets/frames/use_back_navigation_analytics'
import { Compass, MoonPhase, SunPhase, Temperature, Time, Wind } from '../../widgets/icons/assets/tracker'
import { Icon } from '../../widgets/icons/icon'
import { photoCountTrackerOpenedEventName } from './photo_count_chart_event_names'
import { photoCountTrackerTexts as texts } from './photo_count_tracker_texts'
import { type PhotoCountsForCharts, photoCountChartKinds } from './photo_counts'
import styles from './tracker_overview_page.module.css'

const icons = {
  perDay: Time,
  sunPhase: SunPhase,
  direction: Compass,
  windDirection: Wind,
  temperature: Temperature,
  moonPhase: MoonPhase,
} as const

/** Shows what most photos of a period have in common, such as the hour and the temperature. */
export default function TrackerOverviewPage({ argument: counts }: PageProps<PhotoCountsForCharts>) {
  useBackNavigationAnalytics(`${photoCountTrackerOpenedEventName}_Overview_back`)
  const items = {
    ...texts.overviewItems,
    perDay: texts.overviewItems.perDay[isSingleDayPeriod(counts.type) ? 'hours' : 'days'],
  }
  return (
    <PageFrame title={texts.overviewTitle} banner={<ModeBanner />}>
      <dl className={styles.items} tabIndex={0}>
        {photoCountChartKinds.map(kind => {
          const { peak, shortPeak = peak } = counts[kind]
          const unit = kind === 'temperature' && peak ? ` ${new TemperatureFormatter(counts.unit).unitLabel()}` : ''
          return (
            <div key={kind} className={styles.item}>
              <Icon of={icons[kind]} size={48} />
              <dt className={text.bodyMedium}>{items[kind]}</dt>
              <dd className={text.headlineMedium}>
                <span className={styles.long}>{peak ?? '–'}</span>
                <span className={styles.short}>{shortPeak ?? '–'}</span>
                {unit}
              </dd>
            </div>
          )
        })}
      </dl>
    </PageFrame>
  )
}
