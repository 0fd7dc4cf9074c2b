/*
 * Draws the weather button on the map and opens the full weather sheet on a tap. While mounted, it
 * lets the bloc follow the map's camera; the bloc answers with a visibility flag and the weather
 * for the place where the map last came to rest. The component compares that weather's place with
 * the live map centre and drops it once the map is too far away. What is left becomes an icon and
 * a temperature in the user's unit.
 */
import { useEffect } from 'react'
import { useServerData } from '../../../cloud/use_server_data'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { Feedback } from '../../../kernel/feedback'
import { useDependency } from '../../../kernel/page_context'
import { useObservableValue } from '../../../kernel/state'
import { getTestIdAttributes } from '../../../kernel/test_attributes'
import type { MapController } from '../../../map_sdk/map_controller'
import { getDistanceInMeters } from '../../../models/location_coordinates'
import { measurementUnit } from '../../../storage/display_preferences'
import { useStoredPreference } from '../../../storage/preference_store'
import text from '../../../theme/text.module.css'
import { Na } from '../../../widgets/icons/assets/weather'
import { Icon } from '../../../widgets/icons/icon'
import { Spinner } from '../../../widgets/touch/spinner'
import { formatTemperature } from '../../../widgets/weather/weather_formats'
import { getWeatherIcon, isBetweenSunsetAndSunrise } from '../../../widgets/weather/weather_icons'
import { CurrentWeatherIconBloc } from './current_weather_icon_bloc'
import { getCurrentWeatherOrForecast } from './data/current_weather'
import { WeatherUseCase, weatherReuseRadiusMeters } from './data/weather_use_case'
import { WeatherSheet } from './lazy_weather_sheet'
import styles from './map_weather.module.css'
import { mapWeatherTexts as texts } from './map_weather_texts'

/** The weather in a corner of the map. A tap opens a sheet with all weather data. */
export function CurrentWeatherIconWidget({ map }: { readonly map: MapController }) {
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  const bloc = useDependency(CurrentWeatherIconBloc)
  const places = useDependency(WeatherUseCase)
  const isVisible = useObservableValue(bloc.isVisible)
  // The bloc's visibility starts as false and changes only while `follow` is subscribed, so this
  // effect has to run even when nothing is drawn.
  useEffect(() => {
    const subscription = bloc.follow(map.view.cameraState)
    return () => subscription.dispose()
  }, [bloc, map])
  const { data: latest, status } = useServerData(bloc.weather, { isNeeded: isVisible })
  // While the map moves, shows the previous weather only near its place.
  const isNearby = useObservableValue(
    map.view.cameraState,
    ({ center }) => latest !== undefined && getDistanceInMeters(latest.point, center) <= weatherReuseRadiusMeters,
  )
  // Undefined here means a spinner or, once loading has failed, the text that `formatTemperature`
  // gives for a missing value.
  const nearbyWeather = isNearby ? latest : undefined
  const [unit] = useStoredPreference(measurementUnit)
  // This comes after the hooks, since React needs the same hooks in the same order on each render.
  if (!isVisible) return null
  const current = nearbyWeather && getCurrentWeatherOrForecast(nearbyWeather)
  const degrees = formatTemperature(current?.tempF, unit)
  const open = async () => {
    analytics.track('Map Temperature')
    const point = map.view.cameraState.value.center
    // The nearby weather fills the sheet at first, but only if no place within 3000 metres was
    // requested before. Otherwise `of` returns that place's existing data and ignores the second
    // argument.
    const place = places.of(point, nearbyWeather)
    // The sheet shows the latest weather.
    void (place.value.status === 'loading' ? place.load() : place.reload())
    await feedback.sheet(WeatherSheet, { point }, { frame: 'own' })
    analytics.track('Map Temperature_close')
  }
  return (
    <button
      type="button"
      className={`${styles.chip} ${text.titleMedium}`}
      onClick={() => void open()}
      {...getTestIdAttributes('cameraMap_weather_widget', { label: texts.weatherHere(degrees, current?.summary) })}
    >
      {!nearbyWeather && status !== 'failed' ? (
        <Spinner />
      ) : (
        <>
          {current && (
            <Icon of={getWeatherIcon(current.icon, isBetweenSunsetAndSunrise(Date.now(), current.sunmoon)) ?? Na} />
          )}
          {degrees}
        </>
      )}
    </button>
  )
}
