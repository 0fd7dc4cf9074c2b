import { BehaviorSubject, combineLatest, debounceTime, interval, NEVER, startWith, switchMap } from 'rxjs'
import { DisposableResources } from '../../../kernel/disposables'
import { provideWhileSignedIn } from '../../../kernel/scope'
import { ServerData } from '../../../kernel/server_data'
import { createLoadingState, type Loadable, type ObservableValue, withStoredData } from '../../../kernel/state'
import type { MapViewport } from '../../../map_sdk/map_view'
import { getDistanceInMeters, type LocationCoordinates } from '../../../models/location_coordinates'
import type { WeatherPeriodHourlyModel } from '../../../models/weather/weather_models'
import { removePastWeatherHours } from './data/current_weather'
import { WeatherUseCase, weatherReuseRadiusMeters } from './data/weather_use_case'

type Hours = readonly WeatherPeriodHourlyModel[]

interface WindForecast {
  readonly point: LocationCoordinates
  readonly hours: Hours
}

interface WindInfoUIState {
  /** The hourly forecast, starting with the current hour. */
  readonly hours: Loadable<Hours>
  readonly selectedIndex: number
}

const hoursAhead = 72
const debounceMs = 400
const minuteMs = 60_000
const freshForMs = 10 * minuteMs
const reloadIntervalMs = 30 * minuteMs

/**
 * How far the map has to move before the wind is loaded again, depending on the zoom. Each entry contains a minimum
 * zoom and the distance in degrees.
 */
const thresholds = [
  [14, 0.001],
  [13, 0.0017],
  [12, 0.0022],
  [11, 0.004],
  [10, 0.009],
  [8, 0.03],
  [7, 0.07],
  [6, 0.15],
  [4, 0.3],
  [3, 1],
  [2, 2],
  [1, 4],
] as const

export const getWindReloadDistance = (zoom: number): number => thresholds.find(([minZoom]) => zoom >= minZoom)?.[1] ?? 5

/** The wind in the middle of the map during the next three days, and the selected hour. */
export class MapWindBloc {
  static readonly provided = provideWhileSignedIn(get => new MapWindBloc(get(WeatherUseCase)))

  readonly #state = new BehaviorSubject<WindInfoUIState>({ hours: createLoadingState(), selectedIndex: 0 })
  readonly state: ObservableValue<WindInfoUIState> = this.#state
  readonly #forecast = new BehaviorSubject<ServerData<WindForecast> | undefined>(undefined)
  /** The data behind `state`, which a component has to watch. Undefined until the wind is first shown. */
  readonly forecast: ObservableValue<ServerData<WindForecast> | undefined> = this.#forecast
  /** The place of the forecast. */
  #point: LocationCoordinates | undefined
  /** Start of the hour that the user has chosen. */
  readonly #chosenHourMs = new BehaviorSubject<number | undefined>(undefined)

  constructor(private readonly weather: Pick<WeatherUseCase, 'getForecast'>) {}

  /**
   * Shows the wind in the middle of the map, and that of another place when the map has moved far enough. The current
   * hour is selected at first. Dispose the result when the wind is hidden.
   */
  follow(camera: ObservableValue<MapViewport>): DisposableResources {
    const disposables = new DisposableResources()
    const update = ({ center, zoom }: MapViewport) => {
      if (this.#hasMovedFar(center, zoom)) this.#showPlace(center)
    }
    update(camera.value)
    disposables.add(camera.pipe(debounceTime(debounceMs)).subscribe(update))
    // The map may stay open for hours.
    disposables.add(interval(reloadIntervalMs).subscribe(() => void this.#forecast.value?.load()))
    const forecasts = this.#forecast.pipe(switchMap(forecast => forecast?.changes ?? NEVER))
    const minutes = interval(minuteMs).pipe(startWith(0))
    const shown = combineLatest([forecasts, this.#chosenHourMs, minutes])
    disposables.add(shown.subscribe(([forecast, chosenHourMs]) => this.#state.next(toWindInfo(forecast, chosenHourMs))))
    // Resets the selected hour when the wind is hidden. Doing this in `follow` would be too late: when the wind is
    // shown again, it's rendered once before `follow` is called.
    disposables.add(() => this.#chosenHourMs.next(undefined))
    return disposables
  }

  onItemSelected(selectedIndex: number): void {
    this.#chosenHourMs.next(this.#state.value.hours.data?.[selectedIndex]?.datetime.epochMs)
  }

  dispose(): void {
    this.#forecast.value?.dispose()
  }

  #hasMovedFar(center: LocationCoordinates, zoom: number): boolean {
    if (!this.#point) return true
    const minDegrees = getWindReloadDistance(zoom)
    return Math.abs(center.lat - this.#point.lat) >= minDegrees || Math.abs(center.lon - this.#point.lon) >= minDegrees
  }

  /** Until the wind of the place is loaded, the previous one stays if it's from nearby. */
  #showPlace(point: LocationCoordinates): void {
    const previous = this.#forecast.value
    const { data } = previous?.value ?? {}
    const initial = data && getDistanceInMeters(data.point, point) < weatherReuseRadiusMeters ? data : undefined
    const fetchForecast = async (signal: AbortSignal) => ({
      point,
      hours: await this.weather.getForecast(point, hoursAhead, signal),
    })
    this.#point = point
    this.#forecast.next(new ServerData(fetchForecast, { initial, freshForMs }))
    previous?.dispose()
  }
}

/** The chosen hour stays selected when an earlier one is over. */
function toWindInfo(forecast: Loadable<WindForecast>, chosenHourMs: number | undefined): WindInfoUIState {
  const remaining = removePastWeatherHours(forecast.data?.hours ?? [])
  const chosen = remaining.findIndex(({ datetime }) => datetime.epochMs === chosenHourMs)
  return {
    hours: withStoredData(forecast, remaining.length > 0 ? remaining : undefined),
    selectedIndex: Math.max(0, chosen),
  }
}
