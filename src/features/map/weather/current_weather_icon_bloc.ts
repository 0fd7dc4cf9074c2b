import { BehaviorSubject, debounceTime, distinctUntilChanged, filter, fromEvent, interval, map, merge } from 'rxjs'
import { Gatekeeper } from '../../../diagnostics/gatekeeper'
import { ageMs } from '../../../kernel/clock'
import { Disposables } from '../../../kernel/disposables'
import { inHome } from '../../../kernel/scope'
import type { Value } from '../../../kernel/state'
import type { CameraStateModel } from '../../../map_sdk/map_view'
import { type LocationCoordinates, metersBetween } from '../../../models/location_coordinates'
import { LifeCycle } from '../../../platform/life_cycle'
import { sameWeatherM, WeatherUseCase } from './data/weather_use_case'

/** Below this zoom, the map shows too large an area for the weather of one place. */
const leastZoom = 8.5
const restMs = 1500
const freshMs = 31 * 60_000
const lookMs = 5 * 60_000

/** Key for the weather in the middle of the map, used with `WeatherUseCase`. */
export const mapCentre = 'map centre'

/**
 * Loads the weather in the middle of the map when the map stops moving, unless the last loaded weather is close and recent
 * enough.
 */
export class CurrentWeatherIconBloc {
  static readonly provided = inHome(
    get => new CurrentWeatherIconBloc(get(WeatherUseCase), get(Gatekeeper), get(LifeCycle)),
  )

  readonly #isVisible = new BehaviorSubject(false)
  readonly isVisible: Value<boolean> = this.#isVisible

  constructor(
    private readonly weather: Pick<WeatherUseCase, 'currentWeather' | 'loadWeatherFor'>,
    private readonly gatekeeper: Pick<Gatekeeper, 'isOn'>,
    private readonly life: Pick<LifeCycle, 'state'>,
  ) {}

  /** Starts following the map. Dispose the result when the map closes. */
  follow(camera: Value<CameraStateModel>): Disposables {
    const opened = new Disposables()
    const isThere = camera.pipe(
      // Feature flags may be loaded while the map is open.
      map(({ zoom }) => Number(zoom.toFixed(1)) >= leastZoom && this.gatekeeper.isOn('weatherWidgetOnMap')),
      distinctUntilChanged(),
    )
    opened.add(isThere.subscribe(isThere => this.#isVisible.next(isThere)))
    // When the user returns to the app, the weather may be outdated.
    const returns = this.life.state.pipe(filter(state => state === 'resumed'))
    // The map may stay open for hours. This also retries after a failure of the weather service.
    const hours = interval(lookMs).pipe(filter(() => this.life.state.value === 'resumed'))
    // Also retries as soon as the phone is online again.
    const occasions = merge(camera.pipe(), returns, hours, fromEvent(window, 'online')).pipe(debounceTime(restMs))
    opened.add(occasions.subscribe(() => this.#look(camera.value.center)))
    return opened
  }

  #look(center: LocationCoordinates): void {
    if (!this.#isVisible.value) return
    const known = this.weather.currentWeather.value
    const isNews = !known || metersBetween(known.point, center) > sameWeatherM || ageMs(known.loadedAt) >= freshMs
    if (isNews) void this.weather.loadWeatherFor(mapCentre, center)
  }
}
