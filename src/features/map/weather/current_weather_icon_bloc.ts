import {
  BehaviorSubject,
  debounceTime,
  distinctUntilChanged,
  filter,
  firstValueFrom,
  interval,
  map,
  merge,
  ReplaySubject,
} from 'rxjs'
import { Gatekeeper } from '../../../diagnostics/feature_flags/gatekeeper'
import { DisposableResources } from '../../../kernel/disposables'
import { provideWhileSignedIn } from '../../../kernel/scope'
import { ServerData } from '../../../kernel/server_data'
import type { ObservableValue } from '../../../kernel/state'
import type { MapViewport } from '../../../map_sdk/map_view'
import type { LocationCoordinates } from '../../../models/location_coordinates'
import { AppLifeCycle } from '../../../platform/life_cycle'
import { WeatherUseCase } from './data/weather_use_case'

/** Below this zoom, the map shows too large an area for the weather of one place. */
const minZoom = 8.5
const debounceMs = 1500
const checkIntervalMs = 5 * 60_000

/** Decides whether the map shows the weather, and loads it when the map stops moving. */
export class CurrentWeatherIconBloc {
  static readonly provided = provideWhileSignedIn(
    get => new CurrentWeatherIconBloc(get(WeatherUseCase), get(Gatekeeper), get(AppLifeCycle)),
  )

  readonly #isVisible = new BehaviorSubject(false)
  readonly isVisible: ObservableValue<boolean> = this.#isVisible
  /** The middle of the map when it last stopped moving. */
  readonly #center = new ReplaySubject<LocationCoordinates>(1)
  /** The weather in the middle of the map, or recent weather from nearby. */
  readonly weather = new ServerData(async () => {
    const center = await firstValueFrom(this.#center)
    const recent = this.weatherUseCase.findRecentNear(center)
    if (recent) return recent
    const result = await this.weatherUseCase.of(center).load()
    if (result.status === 'failed') throw result.error
    return result.data
  })

  constructor(
    private readonly weatherUseCase: Pick<WeatherUseCase, 'of' | 'findRecentNear' | 'loads'>,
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
    // The map may stay open for hours.
    const checks = interval(checkIntervalMs).pipe(filter(() => this.life.state.value === 'resumed'))
    // `loads`: the button also shows what a sheet has loaded, for example after "Try again".
    const updates = merge(camera.pipe(debounceTime(debounceMs)), checks, this.weatherUseCase.loads).pipe(
      filter(() => this.#isVisible.value),
    )
    disposables.add(
      updates.subscribe(() => {
        this.#center.next(camera.value.center)
        void this.weather.reload()
      }),
    )
    return disposables
  }

  dispose(): void {
    this.weather.dispose()
  }
}
