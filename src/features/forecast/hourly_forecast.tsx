import { Tabs } from '@base-ui/react/tabs'
import { useMemo, useRef, useState } from 'react'
import type { MeasurementUnit } from '../../models/display_options'
import { windDirectionFromDegrees } from '../../models/gallery/wind_direction'
import { compassDirectionTexts } from '../../models/gallery/wind_direction_texts'
import { vibrateBriefly } from '../../platform/haptics'
import { measurementUnit } from '../../storage/display_preferences'
import { useStoredPreference } from '../../storage/preference_store'
import text from '../../theme/text.module.css'
import { WindFormatter } from '../../utils/units'
import {
  formatHour,
  formatMeasurementOrDash,
  formatRelativeDate,
  formatTemperature,
} from '../../widgets/weather/weather_formats'
import { WeatherHourStrip, type WeatherHourStripItem } from '../../widgets/weather/weather_hour_strip'
import {
  type ForecastDay,
  type ForecastHour,
  findDayIndexOfNextHour,
  findUpcomingForecastHourIndex,
} from './deer_activity_forecast_model'
import page from './deer_movement_forecast_page.module.css'
import { DeerMovementRatingPill } from './deer_movement_rating_pill'
import { useForecastAnalyticsTracker } from './forecast_analytics'
import { forecastTexts as texts } from './forecast_texts'
import styles from './hourly_forecast.module.css'
import { WeatherCharts } from './weather_charts'

type Span = 1 | 3

interface HourlyForecastProps {
  readonly days: readonly ForecastDay[]
  /** The current date in the camera's time zone. */
  readonly today: Temporal.PlainDate
}

const spans = { 1: texts.oneDay, 3: texts.threeDays } as const

/** Shows the hourly forecast for one or three days. At first, the next hour is selected. */
export function HourlyForecast({ days, today }: HourlyForecastProps) {
  const track = useForecastAnalyticsTracker()
  const [unit] = useStoredPreference(measurementUnit)
  const [first] = useState(() => findDayIndexOfNextHour(days))
  const hoursOf = (span: Span) => (span === 1 ? days.slice(first, first + 1) : days).flatMap(day => day.hours)
  const [span, setSpan] = useState<Span>(1)
  // biome-ignore lint/correctness/useExhaustiveDependencies: `hoursOf` depends only on these
  const hours = useMemo(() => hoursOf(span), [days, first, span])
  const [selected, setSelected] = useState(() => findUpcomingForecastHourIndex(hours))
  const scrollToHour = useRef<(index: number) => void>(null)
  const strip = useMemo(() => hours.map(hour => toStripHour(hour, today, unit)), [hours, today, unit])
  const chooseSpan = (chosen: Span) => {
    setSpan(chosen)
    setSelected(findUpcomingForecastHourIndex(hoursOf(chosen)))
    track(chosen === 1 ? 'Hourly_One Day' : 'Hourly_Three Days')
  }
  const select = (index: number) => {
    vibrateBriefly()
    setSelected(index)
  }
  const index = Math.min(selected, hours.length - 1)
  const hour = hours[index]
  if (!hour) return <p className={styles.none}>{texts.failed}</p>
  const phase = days.find(day => day.hours.includes(hour))?.phase
  return (
    <Tabs.Root className={styles.hours} value={span} onValueChange={chooseSpan}>
      <div className={styles.head}>
        <p className={text.titleMedium}>
          {formatRelativeDate(hour.time.wall.toPlainDate(), today)}
          {phase !== undefined && <span className={text.bodyMedium}>{texts.phase(phase)}</span>}
        </p>
        <Tabs.List className={styles.spans} aria-label={texts.days}>
          {([1, 3] as const).map(each => (
            <Tabs.Tab key={each} className={`${page.span} ${text.labelLarge}`} value={each}>
              {spans[each]}
            </Tabs.Tab>
          ))}
        </Tabs.List>
      </div>
      <Tabs.Panel key={span} className={styles.hours} value={span}>
        <WeatherHourStrip
          label={texts.hours}
          hours={strip}
          selected={index}
          onSelect={select}
          scrollRef={scrollToHour}
        />
        <WeatherCharts
          hours={hours}
          selected={index}
          unit={unit}
          onMove={index => scrollToHour.current?.(index)}
          onTap={() => track(`Hourly_${span === 1 ? 'One Day' : 'Three Days'}_Tap on graph`)}
        />
      </Tabs.Panel>
    </Tabs.Root>
  )
}

function toStripHour(hour: ForecastHour, today: Temporal.PlainDate, unit: MeasurementUnit): WeatherHourStripItem {
  const { time, rating, tempF, windMph, windDegrees } = hour
  const date = time.wall.toPlainDate()
  const clock = formatHour(time.wall)
  const from = windDegrees === undefined ? '' : compassDirectionTexts[windDirectionFromDegrees(windDegrees)].long
  const wind = `${texts.wind} ${formatMeasurementOrDash(new WindFormatter(unit), windMph)} ${from}`
  return {
    key: time.epochMs,
    date,
    label: [
      `${formatRelativeDate(date, today)} ${clock}`,
      rating ? texts.ratings[rating] : texts.unrated,
      formatTemperature(tempF, unit),
      wind,
    ].join(', '),
    content: (
      <>
        <DeerMovementRatingPill rating={rating} />
        <span className={text.labelMedium}>{clock}</span>
      </>
    ),
  }
}
