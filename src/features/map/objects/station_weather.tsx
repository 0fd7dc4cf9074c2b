import { useCallback, useEffect, useState } from 'react'
import { CloudProvider } from '../../../cloud/cloud_provider'
import { getRainStation, type RainStationModel } from '../../../cloud/operations/map_objects'
import { MapObjectsUseCase } from '../../../domain/map_objects/map_objects_use_case'
import { WeatherUseCase } from '../../../domain/weather/weather_use_case'
import { AppFailure } from '../../../kernel/failure'
import { Feedback } from '../../../kernel/feedback'
import { useInstance } from '../../../kernel/page_context'
import { failed, type Loadable, loading, ready, useValue } from '../../../kernel/state'
import type { MarkerModel } from '../../../models/map_objects/marker_model'
import { readCategory } from '../../../models/map_objects/marker_types'
import { useChoice } from '../../../storage/choices'
import { measurementUnit } from '../../../storage/view_choices'
import { phoneToday } from '../../../utils/periods'
import { LoadableView } from '../../../widgets/states/loadable_view'
import { ThreeBlockLoadingWidget } from '../../../widgets/states/skeletons'
import { WeatherPanel } from '../../../widgets/weather/weather_panel'
import { weatherTexts } from '../../../widgets/weather/weather_texts'
import { DayRow } from './date_time_rows'
import { type DayRange, draftOf, lastRainDay, withRainStart } from './marker_draft'
import { MapWorkBloc } from './map_work_bloc'
import { Line } from './object_sheet'
import styles from './object_sheet.module.css'
import { objectsTexts as texts } from './objects_texts'

interface StationProps {
  readonly marker: MarkerModel
  readonly isShared: boolean
}

/** A marker that tells the weather of its place, or how much it rains there. */
export function StationWeather({ marker, isShared }: StationProps) {
  if (readCategory(marker.category).subtype === 'weatherStation') return <Forecast marker={marker} />
  return isShared ? null : <Rain marker={marker} />
}

function Forecast({ marker }: { readonly marker: MarkerModel }) {
  const weather = useInstance(WeatherUseCase)
  const { markerId } = marker
  const known = useValue(weather.weatherByKey, byKey => byKey.get(markerId)) ?? loading()
  const { latitude: lat, longitude: lon } = marker
  useEffect(() => void weather.wantWeatherFor(markerId, { lat, lon }), [weather, markerId, lat, lon])
  return (
    <LoadableView
      value={known}
      skeleton={<ThreeBlockLoadingWidget />}
      failed={weatherTexts.weatherError}
      onRetry={() => void weather.loadWeatherFor(markerId, { lat, lon })}
    >
      {data => (
        <div className={styles.bleed}>
          <WeatherPanel weather={data} />
        </div>
      )}
    </LoadableView>
  )
}

const lines = ['last24h', 'next72h', 'yearToDate', 'rangePast', 'rangeFuture', 'tenYearAverage', 'thirtyYearAverage'] as const
const millimetersInInch = 25.4

function Rain({ marker }: { readonly marker: MarkerModel }) {
  const cloud = useInstance(CloudProvider)
  const [unit] = useChoice(measurementUnit)
  const [rain, setRain] = useState<Loadable<RainStationModel>>(loading())
  const range = draftOf(marker).rain
  const change = useChangeRange(marker)
  const { latitude: lat, longitude: lon } = marker
  const { start: startDate, end: endDate } = range
  const ask = useCallback(() => {
    const asking = new AbortController()
    setRain(loading)
    const days = { startDate: `${startDate}T00:00:00.000`, endDate: `${endDate}T00:00:00.000` }
    cloud.send(getRainStation({ lat, lon }, days), { signal: asking.signal }).then(
      answer => setRain(ready(answer)),
      error => asking.signal.aborted || setRain(former => failed(AppFailure.from(error), former)),
    )
    return () => asking.abort()
  }, [cloud, lat, lon, startDate, endDate])
  useEffect(ask, [ask])
  const written = (inches = 0) =>
    unit === 'metric' ? `${(inches * millimetersInInch).toFixed(2)} mm` : `${inches.toFixed(2)}″`
  return (
    <>
      <div className={styles.bleed}>
        <DayRow label={texts.rainFrom} day={range.start} last={phoneToday()} onChange={start => void change(withRainStart(range, start))} />
        <DayRow
          label={texts.rainTo}
          day={range.end}
          first={Temporal.PlainDate.from(range.start)}
          last={lastRainDay(range.start)}
          onChange={end => void change({ ...range, end })}
        />
      </div>
      <LoadableView value={rain} skeleton={<ThreeBlockLoadingWidget />} failed={texts.rainFailed} onRetry={() => void ask()}>
        {data => (
          <div className={styles.pair}>
            {lines.map(line => (
              <Line key={line} label={texts.rain[line]} value={written(data[line])} />
            ))}
          </div>
        )}
      </LoadableView>
    </>
  )
}

/** The days are part of the marker, and saved at once. */
function useChangeRange(marker: MarkerModel): (range: DayRange) => Promise<void> {
  const { markers } = useInstance(MapObjectsUseCase)
  const work = useInstance(MapWorkBloc)
  const feedback = useInstance(Feedback)
  return async ({ start, end }) => {
    const rainStationInfo = { startDate: `${start}T00:00:00`, endDate: `${end}T00:00:00` }
    try {
      const saved = await feedback.whileLoading(markers.update({ ...marker, rainStationInfo }))
      const { value } = work.work
      if (value.kind === 'marker' && value.object.markerId === marker.markerId) work.openMarker(saved)
    } catch (error) {
      feedback.showFailure(error, texts.markerNotSaved)
    }
  }
}
