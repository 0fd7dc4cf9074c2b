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

/** Further out, one place's weather says little of what the map shows. */
const leastZoom = 8.5
const restMs = 1500
const freshMs = 31 * 60_000
const lookMs = 5 * 60_000

/** What the weather use case calls the middle of the map. */
export const mapCentre = 'map centre'

/** Keeps the weather where the map looks: once the map rests, and only when it's news. */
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

  /** As long as the map is open. */
  follow(camera: Value<CameraStateModel>): Disposables {
    const opened = new Disposables()
    const isThere = camera.pipe(
      // Flags may be told while the map is open.
      map(({ zoom }) => Number(zoom.toFixed(1)) >= leastZoom && this.gatekeeper.isOn('weatherWidgetOnMap')),
      distinctUntilChanged(),
    )
    opened.add(isThere.subscribe(isThere => this.#isVisible.next(isThere)))
    // Who takes the phone out of the pocket finds the map where it was, but not the weather.
    const returns = this.life.state.pipe(filter(state => state === 'resumed'))
    // The map may lie open for hours, and the service may be back without anybody saying so.
    const hours = interval(lookMs).pipe(filter(() => this.life.state.value === 'resumed'))
    // What didn't load without a line is asked for when there is one again.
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
