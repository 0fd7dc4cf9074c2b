import { BehaviorSubject, debounceTime, filter, fromEvent, interval, merge, Subject } from 'rxjs'
import { DisposableResources } from '../../../kernel/disposables'
import { AppFailure } from '../../../kernel/failure'
import { provideWhileSignedIn } from '../../../kernel/scope'
import {
  createLoadedState,
  createLoadFailedState,
  createLoadingState,
  type Loadable,
  type ObservableValue,
} from '../../../kernel/state'
import type { MapViewport } from '../../../map_sdk/map_view'
import { getDistanceInMeters, type LocationCoordinates } from '../../../models/location_coordinates'
import type { WeatherPeriodHourlyModel } from '../../../models/weather/weather_models'
import { removePastWeatherHours } from './data/current_weather'
import { WeatherUseCase, weatherReuseRadiusMeters } from './data/weather_use_case'

type Hours = readonly WeatherPeriodHourlyModel[]

interface WindInfoUIState {
  /** The hourly forecast, starting with the current hour. */
  readonly hours: Loadable<Hours>
  readonly selectedIndex: number
}

const hoursAhead = 72
const debounceMs = 400
const minuteMs = 60_000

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
  readonly #retries = new Subject<void>()
  /** The place for which the app has last requested the wind. */
  #requestedPoint: LocationCoordinates | undefined
  #forecastPoint: LocationCoordinates | undefined
  /** Start of the hour that the user has chosen. */
  #chosenMs: number | undefined

  constructor(private readonly weather: Pick<WeatherUseCase, 'getForecast'>) {}

  /**
   * Loads the wind in the middle of the map, and loads it again when the map has moved far enough. The current hour
   * is selected at first. Dispose the result when the wind is hidden.
   */
  follow(camera: ObservableValue<MapViewport>): DisposableResources {
    const disposables = new DisposableResources()
    this.#requestedPoint = undefined
    this.#chosenMs = undefined
    this.#show(createLoadingState(this.#cachedNear(camera.value.center)))
    const moves = camera.pipe(
      debounceTime(debounceMs),
      filter(({ center, zoom }) => this.#hasMovedFar(center, zoom)),
    )
    // Reloads the wind when the phone is online again, if older data is shown. Otherwise, there is an error view, which
    // retries by itself.
    const reconnects = fromEvent(window, 'online').pipe(
      filter(() => this.#state.value.hours.status === 'failed' && this.#state.value.hours.data !== undefined),
    )
    // Reloads the forecast when an hour has ended, since the map may stay open for long.
    const hourEnds = interval(minuteMs).pipe(
      filter(() => {
        const { data = [] } = this.#state.value.hours
        return removePastWeatherHours(data).length < data.length
      }),
    )
    disposables.add(
      merge(moves, reconnects, hourEnds, this.#retries).subscribe(() => void this.#load(camera.value.center)),
    )
    // Resets the selected hour when the wind is hidden. Doing this in `follow` would be too late: when the wind is
    // shown again, it's rendered once before `follow` is called.
    disposables.add(() => {
      this.#chosenMs = undefined
      this.#show(this.#state.value.hours)
    })
    return disposables
  }

  #hasMovedFar(center: LocationCoordinates, zoom: number): boolean {
    if (!this.#requestedPoint) return true
    const minDegrees = getWindReloadDistance(zoom)
    return (
      Math.abs(center.lat - this.#requestedPoint.lat) >= minDegrees ||
      Math.abs(center.lon - this.#requestedPoint.lon) >= minDegrees
    )
  }

  #cachedNear(point: LocationCoordinates): Loadable<Hours> | undefined {
    if (!this.#forecastPoint || getDistanceInMeters(this.#forecastPoint, point) >= weatherReuseRadiusMeters)
      return undefined
    const hours = removePastWeatherHours(this.#state.value.hours.data ?? [])
    return hours.length > 0 ? createLoadedState(hours) : undefined
  }

  /** Loads the wind at a place. Ignores the response if another place has been requested since. */
  async #load(point: LocationCoordinates): Promise<void> {
    this.#requestedPoint = point
    this.#show(createLoadingState(this.#cachedNear(point)))
    try {
      const hours = await this.weather.getForecast(point, hoursAhead)
      if (this.#requestedPoint !== point) return
      this.#forecastPoint = point
      this.#show(createLoadedState(removePastWeatherHours(hours)))
    } catch (error) {
      if (this.#requestedPoint === point)
        this.#show(createLoadFailedState(AppFailure.from(error), this.#state.value.hours))
    }
  }

  reload(): void {
    this.#retries.next()
  }

  onItemSelected(selectedIndex: number): void {
    const { hours } = this.#state.value
    this.#chosenMs = hours.data?.[selectedIndex]?.datetime.epochMs
    this.#state.next({ hours, selectedIndex })
  }

  /** Keeps the chosen hour selected when earlier hours are removed. */
  #show(hours: Loadable<Hours>): void {
    const chosen = hours.data?.findIndex(({ datetime }) => datetime.epochMs === this.#chosenMs) ?? 0
    this.#state.next({ hours, selectedIndex: Math.max(0, chosen) })
  }
}
