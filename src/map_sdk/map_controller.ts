import { BehaviorSubject, fromEvent } from 'rxjs'
import { Disposables } from '../kernel/disposables'
import type { LocationCoordinates } from '../models/location_coordinates'
import { CompassFollow } from './compass_follow'
import { compassSensor } from './compass_sensor'
import { commonStyle, type LoadStyle } from './engine/base_style'
import { CommonOverlaysFactory } from './factories/common_overlays_factory'
import { HillshadeOverlayFactory } from './factories/hillshade_overlay_factory'
import { HuntingLandsStyleFactory, LandStyleFactory, PublicLandsStyleFactory } from './factories/land_style_factory'
import { PrivateLandsStyleFactory } from './factories/private_lands_style_factory'
import { makeFactories } from './feature_types'
import type { ConfigModel, MapStyleType } from './map_configuration'
import type { MapFactory } from './map_factory'
import { MapView, type ScreenPoint } from './map_view'

/** Small things over the map that help to read it. */
export interface MapOrnaments {
  /** Shown while north isn't up. Pixels from the corner. */
  readonly compass?: { readonly top: number; readonly right: number } | undefined
  readonly scaleBar?: 'imperial' | 'metric' | undefined
  /** Marks the place that counts as the middle, for who places something there. */
  readonly hasCenterTarget?: boolean
}

/** The phone has changed between day and night. */
const darkness = fromEvent(matchMedia('(prefers-color-scheme: dark)'), 'change')

type FactoryClass<T extends MapFactory> = abstract new (...base: never[]) => T

/** What a page gets from an open map: the view, and a factory for each kind of thing that may be on it. */
export class MapController {
  /** Asked before all others: whether the tap is meant for what the user is doing. */
  onAnyTap: ((point: LocationCoordinates) => boolean) | undefined
  /** Called when nobody else wanted the tap. */
  onMapTap: ((point: LocationCoordinates) => void) | undefined
  /** In the order in which they are asked about taps; those of one group stand beside each other. */
  readonly #groups: readonly (readonly MapFactory[])[]
  readonly #factories: readonly MapFactory[]
  readonly #opened = new Disposables()
  #style: MapStyleType
  readonly view: MapView
  readonly ornaments = new BehaviorSubject<MapOrnaments>({})
  /** Turns the map with the phone. */
  readonly compassFollow: CompassFollow
  /** Once the first map is there. A map that was closed before never is. */
  readonly ready: Promise<unknown>

  constructor(
    container: HTMLElement,
    private readonly configuration: ConfigModel,
  ) {
    const { point, services, features, style, theme } = configuration
    this.view = this.#opened.add(new MapView(container, point, services))
    this.compassFollow = this.#opened.add(new CompassFollow(compassSensor.bearings, move => this.view.moveCamera(move)))
    this.#groups = makeFactories(this.view, features)
    this.#factories = this.#groups.flat()
    for (const factory of this.#factories) this.#opened.add(factory)
    this.#opened.add(this.view.taps.subscribe(screen => void this.#tap(screen)))
    if (theme === 'system')
      this.#opened.add(darkness.subscribe(() => this.#style === 'light' && this.applyStyle('light')))
    this.#style = style
    this.ready = this.view.base.ready
    void this.applyStyle(style)
  }

  /** The latest choice. */
  get style(): MapStyleType {
    return this.#style
  }

  /** One that can't be loaded leaves the present one, and the map tells the user. The latest choice counts. */
  async applyStyle(style: MapStyleType): Promise<void> {
    this.#style = style
    const load = this.#baseOf(style) ?? (this.view.base.hasWish ? undefined : this.#baseOf('satellite'))
    if (load) await this.view.base.show(load)
    for (const factory of this.#factories) {
      if (factory instanceof LandStyleFactory) factory.setChosen(factory === this.#landOf(this.#style))
    }
    this.getFeature(HillshadeOverlayFactory, 'hillshade')?.setShown(this.#style === 'lidar')
    this.getFeature(CommonOverlaysFactory, 'lidar')?.setShown(this.#style === 'lidar')
  }

  #baseOf(style: MapStyleType): LoadStyle | undefined {
    // Bare ground lies over whatever map is there.
    if (style === 'lidar') return undefined
    if (style === 'hunting' || style === 'public' || style === 'private') return this.#landOf(style)?.style
    const { theme = 'light' } = this.configuration
    return commonStyle(style === 'monthlySatellite' ? 'satellite' : style, theme)
  }

  #landOf(style: MapStyleType): LandStyleFactory | undefined {
    if (style === 'hunting') return this.getFeature(HuntingLandsStyleFactory)
    if (style === 'public') return this.getFeature(PublicLandsStyleFactory)
    return style === 'private' ? this.getFeature(PrivateLandsStyleFactory) : undefined
  }

  /** By its class; several of one class are told apart by their name in the configuration. */
  getFeature<T extends MapFactory>(factory: FactoryClass<T>, name?: string): T | undefined {
    return this.#factories.find((each): each is T => each instanceof factory && each.name === name)
  }

  /** From the top down, until somebody takes it. What was hit goes before what was nearly hit. */
  async #tap(screen: ScreenPoint): Promise<void> {
    const point = this.view.pointAt(screen)
    if (this.onAnyTap?.(point)) return
    for (const group of this.#groups) {
      for (const isExact of [true, false]) {
        for (const factory of group) if (await factory.onTap({ point, screen, isExact })) return
      }
    }
    this.onMapTap?.(point)
  }

  dispose(): void {
    this.#opened.dispose()
  }
}
