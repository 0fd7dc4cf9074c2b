import { type ReactNode, useState } from 'react'
import type { ApiCall } from '../../src/cloud/api_call'
import { RainfallUseCase } from '../../src/features/map/weather/data/rainfall_use_case'
import { RainStationInfoWidget } from '../../src/features/map/weather/rain_station_info_widget'
import { WeatherConditions } from '../../src/features/map/weather/weather_conditions'
import { DependencyScopeContext } from '../../src/kernel/page_context'
import { DependencyScope } from '../../src/kernel/scope'
import type { MarkerWeatherInfoModel } from '../../src/models/weather/marker_weather_info_model'
import { InMemorySynchronousStorage } from '../../src/platform/synchronous_storage'
import { PreferenceStore } from '../../src/storage/preference_store'
import { getCurrentPhoneDate } from '../../src/utils/calendar_periods'
import { Bleed, State } from '../state'

export const title = 'Weather'

const evening: MarkerWeatherInfoModel = {
  temperature: 41.3,
  summary: 'Partly cloudy',
  icon: 'pcloudy.png',
  visibility: 9.4,
  humidity: 63,
  pressure: 30.02,
  wind: 7,
  windGust: 12,
  moonPhase: 'WaxingCrescent',
  moonIllumination: 21.4,
  sunrise: '2024-11-08T06:41:00-06:00',
  sunset: '2024-11-08T17:12:00-06:00',
  moonrise: '2024-11-08T12:58:00-06:00',
  moonset: '2024-11-08T22:20:00-06:00',
}
const unknownWeather = Object.fromEntries(Object.keys(evening).map(key => [key, undefined])) as MarkerWeatherInfoModel

const rain = { last24h: 0.24, next72h: 1.1, yearToDate: 41.72, rangePast: 3.06, rangeFuture: 0, tenYearAverage: 3.4 }
const server = { send: async <T,>(_: ApiCall<T>) => rain as T }

/** Provides preferences that aren't saved, and a server that always returns the same rain. */
function WeatherScope({ children }: { readonly children: ReactNode }) {
  const [scope] = useState(() => {
    return new DependencyScope('kit')
      .bind(PreferenceStore, () => new PreferenceStore(new InMemorySynchronousStorage()))
      .bind(RainfallUseCase, () => new RainfallUseCase(server))
  })
  return <DependencyScopeContext value={scope}>{children}</DependencyScopeContext>
}

export default function Weather() {
  const today = getCurrentPhoneDate()
  return (
    <WeatherScope>
      <State name="saved with a marker">
        <Bleed>
          <WeatherConditions weather={evening} />
        </Bleed>
      </State>
      <State name="no values">
        <Bleed>
          <WeatherConditions weather={unknownWeather} />
        </Bleed>
      </State>
      <State name="rain at a place">
        <Bleed>
          <RainStationInfoWidget
            point={{ lat: 34.6, lon: -94.2 }}
            start={today.subtract({ months: 1 })}
            end={today.add({ days: 3 })}
          />
        </Bleed>
      </State>
    </WeatherScope>
  )
}
