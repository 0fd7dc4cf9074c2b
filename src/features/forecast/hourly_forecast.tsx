import { Tabs } from '@base-ui/react/tabs'
import { useCallback, useMemo, useRef, useState } from 'react'
import { windDirectionFromDegrees } from '../../models/gallery/wind_direction'
import { compassTexts } from '../../models/gallery/wind_direction_texts'
import type { MeasurementUnit } from '../../models/view_choices'
import { tick } from '../../platform/haptics'
import { useChoice } from '../../storage/choices'
import { measurementUnit } from '../../storage/view_choices'
import text from '../../theme/text.module.css'
import { WindFormatter } from '../../utils/units'
import { HourStrip, type StripHour } from '../../widgets/weather/hour_strip'
import { dayText, hourText, temperatureText, written } from '../../widgets/weather/weather_formats'
import { useTrackForecast } from './forecast_events'
import { comingDay, comingHour, type ForecastDay, type ForecastHour } from './forecast_model'
import page from './forecast_page.module.css'
import { forecastTexts as texts } from './forecast_texts'
import { HourCharts } from './hour_charts'
import styles from './hourly_forecast.module.css'
import { RatingPill } from './rating_pill'

type Span = 1 | 3

interface HourlyForecastProps {
  readonly days: readonly ForecastDay[]
  /** Where the camera stands. */
  readonly today: Temporal.PlainDate
}

/** The hours of the present day, or of all three, from the coming one on. */
export function HourlyForecast({ days, today }: HourlyForecastProps) {
  const track = useTrackForecast()
  const [span, setSpan] = useState<Span>(1)
  const [first] = useState(() => comingDay(days))
  const choose = (chosen: Span) => {
    setSpan(chosen)
    track(chosen === 1 ? 'Hourly_One Day' : 'Hourly_Three Days')
  }
  const spans = { 1: texts.oneDay, 3: texts.threeDays } as const
  return (
    <Tabs.Root value={span} onValueChange={choose}>
      <Tabs.List className={page.spans} aria-label={texts.hours}>
        {([1, 3] as const).map(each => (
          <Tabs.Tab key={each} className={`${page.span} ${text.labelLarge}`} value={each}>
            {spans[each]}
          </Tabs.Tab>
        ))}
      </Tabs.List>
      {([1, 3] as const).map(each => (
        <Tabs.Panel key={each} value={each}>
          <Hours
            days={each === 1 ? days.slice(first, first + 1) : days}
            today={today}
            onTap={() => track(`Hourly_${each === 1 ? 'One Day' : 'Three Days'}_Tap on graph`)}
          />
        </Tabs.Panel>
      ))}
    </Tabs.Root>
  )
}

interface HoursProps extends HourlyForecastProps {
  readonly onTap: () => void
}

function Hours({ days, today, onTap }: HoursProps) {
  const [unit] = useChoice(measurementUnit)
  const hours = useMemo(() => days.flatMap(day => day.hours), [days])
  const [selected, setSelected] = useState(() => comingHour(hours))
  const mover = useRef<(index: number) => void>(null)
  const strip = useMemo(() => hours.map(hour => toStripHour(hour, today, unit)), [hours, today, unit])
  const select = (index: number) => {
    tick()
    setSelected(index)
  }
  const move = useCallback((index: number) => mover.current?.(index), [])
  const at = Math.min(selected, hours.length - 1)
  const hour = hours[at]
  if (!hour) return <p className={styles.none}>{texts.failed}</p>
  const phase = days.find(day => day.hours.includes(hour))?.phase
  return (
    <div className={styles.hours}>
      <p className={`${styles.day} ${text.titleMedium}`}>
        {dayText(hour.time.wall.toPlainDate(), today)}
        {phase !== undefined && <span className={text.bodyMedium}>{texts.phase(phase)}</span>}
      </p>
      <HourStrip label={texts.hours} hours={strip} selected={at} onSelect={select} mover={mover} />
      <HourCharts hours={hours} selected={at} unit={unit} onMove={move} onTap={onTap} />
    </div>
  )
}

function toStripHour(hour: ForecastHour, today: Temporal.PlainDate, unit: MeasurementUnit): StripHour {
  const { time, rating, tempF, windMph, windDegrees } = hour
  const date = time.wall.toPlainDate()
  const clock = hourText(time.wall)
  const from = windDegrees === undefined ? '' : compassTexts[windDirectionFromDegrees(windDegrees)].long
  const wind = `${texts.wind} ${written(new WindFormatter(unit), windMph)} ${from}`
  return {
    key: time.epochMs,
    date,
    label: [
      `${dayText(date, today)} ${clock}`,
      rating ? texts.ratings[rating] : texts.unrated,
      temperatureText(tempF, unit),
      wind,
    ].join(', '),
    content: (
      <>
        <RatingPill rating={rating} />
        <span className={text.labelMedium}>{clock}</span>
      </>
    ),
  }
}
