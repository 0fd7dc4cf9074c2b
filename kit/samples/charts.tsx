import { type WindDirection, windDirectionValues } from '../../src/models/gallery/wind_direction'
import { splitIntoPeriods } from '../../src/utils/chart_time_intervals'
import type { TrackerType } from '../../src/utils/tracker_and_calendar_periods'
import {
  FeedFormatter,
  PressureFormatter,
  RainfallInchAndMmFormatter,
  TemperatureFormatter,
  WindFormatter,
} from '../../src/utils/units'
import { BarChart } from '../../src/widgets/charts/bar_chart'
import { ChartCard } from '../../src/widgets/charts/chart_card'
import {
  calculateRunningTotals,
  formatAirPressureAxisLabel,
  formatPhotoCountAxisLabel,
  getAirPressureAxisRange,
  getPhotoCountAxisRange,
  getRainOrFeedAxisRange,
  getTemperatureAxisRange,
  getWindSpeedAxisRange,
  percentAxisRange,
} from '../../src/widgets/charts/chart_scale'
import { DirectionFrequencyChart } from '../../src/widgets/charts/direction_frequency_chart'
import ring from '../../src/widgets/charts/gradient_ring.module.css'
import { HighLowTemperatureChart } from '../../src/widgets/charts/high_low_temperature_chart'
import { LineChart } from '../../src/widgets/charts/line_chart'
import { PressureTrendIcons, WindDirectionArrows } from '../../src/widgets/charts/wind_and_pressure_icons'
import { createXAxisPoints } from '../../src/widgets/charts/x_axis_points'
import { State } from '../state'

export const title = 'Charts'

const monday = Temporal.PlainDate.from('2024-05-06')

function pointsOf(type: TrackerType, device: 'camera' | 'feeder' | 'rws', start = monday) {
  return createXAxisPoints(type, splitIntoPeriods(type, start, device), { isRws: device === 'rws' })
}

/** Creates weather data that is the same each time the page is opened. */
function wave(count: number, low: number, high: number, turns: number, shift = 0): number[] {
  return Array.from({ length: count }, (_, at) => {
    const turn = Math.sin(2 * Math.PI * ((at / count) * turns + shift)) + 0.25 * Math.sin(at * 0.9)
    return low + ((high - low) * (turn + 1.25)) / 2.5
  })
}

const day = pointsOf('day', 'rws')
const weekHours = pointsOf('week', 'rws')
const month = pointsOf('month', 'feeder', monday.with({ day: 1 }))
const quarter = pointsOf('quarter', 'rws', monday.with({ day: 1 }))

const fahrenheit = new TemperatureFormatter('imperial')
const wind = new WindFormatter('metric', 'metric')
const mercury = new PressureFormatter('imperial', 2)
const millimeters = new RainfallInchAndMmFormatter('metric')
const feed = new FeedFormatter('imperial')

const speed = wave(288, 1, 7, 2).map((value, at) => (at > 100 && at < 140 ? undefined : value))
const gusts = speed.map((value, at) => value && value + 2 + Math.sin(at / 5))
const hours = wave(168, 38, 71, 7, 0.6)
const days = Array.from({ length: 7 }, (_, at) => {
  const hoursOfDay = hours.slice(at * 24, at * 24 + 24)
  return { high: Math.max(...hoursOfDay) + 4, low: Math.min(...hoursOfDay) - 3 }
})
const rain = month.map((_, at) => (at % 4 === 1 ? (at % 7) * 1.4 : 0))
const feedAmounts = month.map((_, at) => (at < 22 ? 1.5 + (at % 3) : undefined))
const photos = pointsOf('day', 'camera').map((_, at) => [2, 0, 1, 0, 4, 31, 44, 18, 6, 3, 0, 1][at % 12] ?? 0)
const pressure = wave(13, 29.6, 30.2, 1)
const windCounts = Object.fromEntries(
  windDirectionValues.map((direction, at) => [direction, [14, 9, 3, 0, 1, 2, 4, 8, 22, 31, 40, 25, 12, 8, 10, 11][at]]),
) as Record<WindDirection, number>

const weekdays = pointsOf('week', 'camera')
const valuesWithGaps = [undefined, 52, undefined, undefined, 60, 64, undefined]
const formatDegrees = (value: number) => fahrenheit.formatShown(value)

export default function Charts() {
  return (
    <>
      <State name="a day in steps of five minutes, with a gap; hold a finger on it">
        <ChartCard title="Wind">
          <LineChart
            title="Wind"
            points={day}
            series={[
              { name: 'Average', values: speed },
              { name: 'Gust', values: gusts },
            ]}
            range={getWindSpeedAxisRange(gusts)}
            format={value => wind.formatShown(Math.round(value))}
            unit={wind.unitLabel()}
            marks={
              <WindDirectionArrows
                title="Wind came from"
                degrees={[200, 210, 230, 250, undefined, 270, 300, 320, 0, 10, 30, 50]}
              />
            }
          />
        </ChartCard>
      </State>
      <State name="a week with each day’s high and low">
        <ChartCard title="Temperature" note="High and low are those of each day.">
          <HighLowTemperatureChart
            title="Temperature"
            points={weekHours}
            values={hours}
            days={days}
            dayBefore={{ high: 66, low: 40 }}
            range={getTemperatureAxisRange(days.flatMap(({ high, low }) => [high, low]))}
            format={formatDegrees}
            unit={fahrenheit.unitLabel()}
          />
        </ChartCard>
      </State>
      <State name="a month of bars with their total">
        <ChartCard title="Rain">
          <BarChart
            title="Rain"
            name="Day"
            points={month}
            values={rain}
            line={{ name: 'Total', values: calculateRunningTotals(rain) }}
            range={getRainOrFeedAxisRange(calculateRunningTotals(rain))}
            format={value => millimeters.formatShown(value)}
            unit={millimeters.unitLabel()}
          />
        </ChartCard>
        <ChartCard title="Feed used">
          <BarChart
            title="Feed used"
            points={month}
            values={feedAmounts}
            range={getRainOrFeedAxisRange(feedAmounts)}
            format={value => feed.formatShown(value)}
            unit={feed.unitLabel()}
            colors={{ low: '#bf5af2', high: '#bf5af2', line: '#6d3b88' }}
          />
        </ChartCard>
        <ChartCard title="Photos by hour">
          <BarChart
            title="Photos by hour"
            points={pointsOf('day', 'camera')}
            values={photos}
            range={getPhotoCountAxisRange(photos)}
            axisText={formatPhotoCountAxisLabel}
            format={String}
            unit=""
            colors={{ low: '#63ed00', high: '#ff3312', line: '#eeeeee' }}
          />
        </ChartCard>
      </State>
      <State name="three months of weeks">
        <ChartCard title="Air pressure">
          <LineChart
            title="Air pressure"
            points={quarter}
            series={[{ name: 'Air pressure', values: pressure }]}
            range={getAirPressureAxisRange(pressure, 'imperial')}
            axisText={formatAirPressureAxisLabel}
            format={value => mercury.formatShown(value)}
            unit={mercury.unitLabel()}
            marks={
              <PressureTrendIcons
                title="Air pressure"
                trends={['rising', 'rising', 'steady', 'falling', 'falling', undefined]}
              />
            }
          />
        </ChartCard>
      </State>
      <State name="wind rose">
        <ChartCard title="Wind direction">
          <DirectionFrequencyChart title="Wind direction" counts={windCounts} />
        </ChartCard>
      </State>
      <State name="days without readings, one reading, none">
        <ChartCard title="Days without readings">
          <LineChart
            title="Temperature"
            points={weekdays}
            series={[{ name: 'Temperature', values: valuesWithGaps }]}
            range={getTemperatureAxisRange(valuesWithGaps)}
            format={formatDegrees}
            unit="°F"
          />
        </ChartCard>
        <ChartCard title="Always the same">
          <LineChart
            title="Temperature"
            points={weekdays}
            series={[{ name: 'Temperature', values: weekdays.map(() => 20) }]}
            range={{ min: 20, max: 20 }}
            format={formatDegrees}
            unit="°F"
          />
        </ChartCard>
        <ChartCard title="Nothing yet">
          <LineChart
            title="Humidity"
            points={day}
            series={[{ name: 'Humidity', values: [] }]}
            range={percentAxisRange}
            format={String}
            unit="%"
          />
        </ChartCard>
      </State>
      <State name="gradient ring">
        <div className={ring.ring} style={{ height: 160, borderRadius: 46, background: '#45464f80' }} />
      </State>
    </>
  )
}
