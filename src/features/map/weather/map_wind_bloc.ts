import { BehaviorSubject, debounceTime, filter, fromEvent, interval, merge, Subject } from 'rxjs'
import { Disposables } from '../../../kernel/disposables'
import { AppFailure } from '../../../kernel/failure'
import { inHome } from '../../../kernel/scope'
import { failed, type Loadable, loading, ready, type Value } from '../../../kernel/state'
import type { CameraStateModel } from '../../../map_sdk/map_view'
import { type LocationCoordinates, metersBetween } from '../../../models/location_coordinates'
import type { WeatherPeriodHourlyModel } from '../../../models/weather/weather_models'
import { withoutPast } from './data/present_weather'
import { sameWeatherM, WeatherUseCase } from './data/weather_use_case'

type Hours = readonly WeatherPeriodHourlyModel[]

export interface WindInfoUIState {
  /** From the present hour on. */
  readonly hours: Loadable<Hours>
  readonly selectedIndex: number
}

const hoursAhead = 72
const restMs = 400
const minuteMs = 60_000

/** From which move on another wind is asked for: the least zoom, and the move in degrees. */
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

export const reloadDegrees = (zoom: number): number => thresholds.find(([least]) => zoom >= least)?.[1] ?? 5

/** The wind of the next three days in the middle of the map, and the hour that the user looks at. */
export class MapWindBloc {
  static readonly provided = inHome(get => new MapWindBloc(get(WeatherUseCase)))

  readonly #state = new BehaviorSubject<WindInfoUIState>({ hours: loading(), selectedIndex: 0 })
  readonly state: Value<WindInfoUIState> = this.#state
  readonly #retries = new Subject<void>()
  /** What was asked about last. */
  #point: LocationCoordinates | undefined
  /** Where the known wind blows. */
  #knownAt: LocationCoordinates | undefined
  /** The hour that the user has chosen. */
  #chosenMs: number | undefined

  constructor(private readonly weather: Pick<WeatherUseCase, 'getForecast'>) {}

  /** As long as the wind is shown. It begins with the present hour. */
  follow(camera: Value<CameraStateModel>): Disposables {
    const opened = new Disposables()
    this.#point = undefined
    this.#chosenMs = undefined
    this.#show(loading(this.#knownNear(camera.value.center)))
    const moves = camera.pipe(
      debounceTime(restMs),
      filter(({ center, zoom }) => this.#isNews(center, zoom)),
    )
    // Where nothing is known, the view that says so asks again.
    const returns = fromEvent(window, 'online').pipe(
      filter(() => this.#state.value.hours.status === 'failed' && this.#state.value.hours.data !== undefined),
    )
    // On a map that stays open the present hour ends.
    const ends = interval(minuteMs).pipe(
      filter(() => {
        const { data = [] } = this.#state.value.hours
        return withoutPast(data).length < data.length
      }),
    )
    opened.add(merge(moves, returns, ends, this.#retries).subscribe(() => void this.#load(camera.value.center)))
    // Whoever opens it again sees the first picture before this is asked to follow.
    opened.add(() => {
      this.#chosenMs = undefined
      this.#show(this.#state.value.hours)
    })
    return opened
  }

  #isNews(center: LocationCoordinates, zoom: number): boolean {
    if (!this.#point) return true
    const least = reloadDegrees(zoom)
    return Math.abs(center.lat - this.#point.lat) >= least || Math.abs(center.lon - this.#point.lon) >= least
  }

  #knownNear(point: LocationCoordinates): Loadable<Hours> | undefined {
    if (!this.#knownAt || metersBetween(this.#knownAt, point) >= sameWeatherM) return undefined
    const hours = withoutPast(this.#state.value.hours.data ?? [])
    return hours.length > 0 ? ready(hours) : undefined
  }

  /** A new place ends the question for the former one. */
  async #load(point: LocationCoordinates): Promise<void> {
    this.#point = point
    this.#show(loading(this.#knownNear(point)))
    try {
      const hours = await this.weather.getForecast(point, hoursAhead)
      if (this.#point !== point) return
      this.#knownAt = point
      this.#show(ready(withoutPast(hours)))
    } catch (error) {
      if (this.#point === point) this.#show(failed(AppFailure.from(error), this.#state.value.hours))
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

  /** The chosen hour stays chosen, also when one before it is over. */
  #show(hours: Loadable<Hours>): void {
    const chosen = hours.data?.findIndex(({ datetime }) => datetime.epochMs === this.#chosenMs) ?? 0
    this.#state.next({ hours, selectedIndex: Math.max(0, chosen) })
  }
}
