import { BehaviorSubject, debounceTime, distinctUntilChanged, filter, interval, map } from 'rxjs'
import { Gatekeeper } from '../../../diagnostics/feature_flags/gatekeeper'
import { DisposableResources } from '../../../kernel/disposables'
import { provideWhileSignedIn } from '../../../kernel/scope'
import type { ServerData } from '../../../kernel/server_data'
import type { ObservableValue } from '../../../kernel/state'
import type { MapViewport } from '../../../map_sdk/map_view'
import { getDistanceInMeters, type LocationCoordinates } from '../../../models/location_coordinates'
import { AppLifeCycle } from '../../../platform/life_cycle'
import { type WeatherDataContainer, WeatherUseCase, weatherReuseRadiusMeters } from './data/weather_use_case'

/** Below this zoom, the map shows too large an area for the weather of one place. */
const minZoom = 8.5
const debounceMs = 1500
const reloadIntervalMs = 30 * 60_000

/** Decides whether the map shows the weather, and of which place. */
export class CurrentWeatherIconBloc {
  static readonly provided = provideWhileSignedIn(
    get => new CurrentWeatherIconBloc(get(WeatherUseCase), get(Gatekeeper), get(AppLifeCycle)),
  )

  readonly #isVisible = new BehaviorSubject(false)
  readonly isVisible: ObservableValue<boolean> = this.#isVisible
  readonly #weather = new BehaviorSubject<ServerData<WeatherDataContainer> | undefined>(undefined)
  /** The weather near the middle of the map. Undefined until the map stops moving for the first time. */
  readonly weather: ObservableValue<ServerData<WeatherDataContainer> | undefined> = this.#weather

  constructor(
    private readonly places: Pick<WeatherUseCase, 'of'>,
    private readonly gatekeeper: Pick<Gatekeeper, 'isOn'>,
    private readonly life: Pick<AppLifeCycle, 'state'>,
  ) {}

  /** Keeps the weather icon up to date while the map moves. Dispose the result when the map closes. */
  follow(camera: ObservableValue<MapViewport>): DisposableResources {
    const disposables = new DisposableResources()
    const shouldShow = camera.pipe(
      // Checks the feature flag each time the map moves, since flags may be loaded while the map is open.
      map(({ zoom }) => Number(zoom.toFixed(1)) >= minZoom && this.gatekeeper.isOn('weatherWidgetOnMap')),
      distinctUntilChanged(),
    )
    disposables.add(shouldShow.subscribe(isVisible => this.#isVisible.next(isVisible)))
    const stops = camera.pipe(
      debounceTime(debounceMs),
      filter(() => this.#isVisible.value),
    )
    disposables.add(
      stops.subscribe(({ center }) =>
        this.#weather.next(this.places.of(center, { toleranceMeters: weatherReuseRadiusMeters })),
      ),
    )
    // The map may stay open for hours.
    const reloads = interval(reloadIntervalMs).pipe(
      filter(() => this.#isVisible.value && this.life.state.value === 'resumed'),
    )
    disposables.add(reloads.subscribe(() => void this.#weather.value?.load()))
    return disposables
  }

  /**
   * Loads the latest weather of exactly this place, and shows it on the map from now on. Until then, the previous weather
   * stays if it's from nearby.
   */
  reload(point: LocationCoordinates): void {
    const previous = this.#weather.value?.value.data
    const isNearby = previous && getDistanceInMeters(previous.point, point) <= weatherReuseRadiusMeters
    const weather = this.places.of(point, { initial: isNearby ? previous : undefined })
    this.#weather.next(weather)
    if (weather.value.status !== 'loading') void weather.reload()
  }
}
