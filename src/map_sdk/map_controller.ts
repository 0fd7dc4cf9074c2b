import { Disposables } from '../kernel/disposables'
import type { LocationCoordinates } from '../models/location_coordinates'
import { type CommonMapStyles, commonStyle } from './engine/base_style'
import { makeFactories } from './feature_types'
import type { ConfigModel } from './map_configuration'
import type { MapFactory } from './map_factory'
import { MapView, type ScreenPoint } from './map_view'

type FactoryClass<T extends MapFactory> = abstract new (...base: never[]) => T

/** What a page gets from an open map: the view, and a factory for each kind of thing that may be on it. */
export class MapController {
  /** Called when nobody else wanted the tap. */
  onMapTap: ((point: LocationCoordinates) => void) | undefined
  readonly #factories: readonly MapFactory[]
  readonly #opened = new Disposables()
  readonly view: MapView
  /** Once the first map is there. A map that was closed before never is. */
  readonly ready: Promise<void>

  constructor(
    container: HTMLElement,
    private readonly configuration: ConfigModel,
  ) {
    const { point, services, features, style } = configuration
    this.view = this.#opened.add(new MapView(container, point, services))
    this.#factories = makeFactories(this.view, features)
    for (const factory of this.#factories) this.#opened.add(factory)
    this.#opened.add(this.view.taps.subscribe(screen => void this.#tap(screen)))
    this.ready = this.setStyle(style)
  }

  /** One that can't be loaded leaves the present one, and the map tells the user. */
  setStyle(style: CommonMapStyles): Promise<void> {
    return this.view.base.show(commonStyle(style, this.configuration.theme ?? 'light'))
  }

  /** By its class; several of one class are told apart by their name in the configuration. */
  getFeature<T extends MapFactory>(factory: FactoryClass<T>, name?: string): T | undefined {
    return this.#factories.find((each): each is T => each instanceof factory && each.name === name)
  }

  /** From the top down, until somebody takes it. */
  async #tap(screen: ScreenPoint): Promise<void> {
    const point = this.view.pointAt(screen)
    for (const factory of this.#factories) if (await factory.onTap({ point, screen })) return
    this.onMapTap?.(point)
  }

  dispose(): void {
    this.#opened.dispose()
  }
}
