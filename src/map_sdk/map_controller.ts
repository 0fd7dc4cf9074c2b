import { BehaviorSubject, fromEvent } from 'rxjs'
import { DisposableResources } from '../kernel/disposables'
import type { LocationCoordinates } from '../models/location_coordinates'
import { compassSensor } from './compass_sensor'
import { createMapFeatures } from './create_map_features'
import { CommonOverlaysFactory } from './drawing/common_overlays_factory'
import { HillshadeOverlayFactory } from './drawing/hillshade_overlay_factory'
import {
  HuntingLandsStyleFactory,
  LandInfoMapStyleFactory,
  PublicLandsStyleFactory,
} from './drawing/land_style_factory'
import { PrivateLandsStyleFactory } from './drawing/private_lands_style_factory'
import { getBaseMapStyleLoader, type MapStyleLoader } from './engine/base_style'
import type { ConfigModel } from './initial_map_configuration'
import { MapCompassModeController } from './map_compass_mode_controller'
import type { MapStyleType } from './map_content_and_services'
import type { MapFactory } from './map_factory'
import { MapView, type ScreenPoint } from './map_view'

/** Compass, scale bar and center target: what is shown over the map to help reading it. */
interface MapOrnaments {
  /** Shown while the map is rotated. Distances in pixels from the top right corner. */
  readonly compass?: { readonly top: number; readonly right: number } | undefined
  readonly scaleBar?: 'imperial' | 'metric' | undefined
  /** Marks the map's center, for pages where the user places something there. */
  readonly hasCenterTarget?: boolean
}

const colorSchemeChanges = fromEvent(matchMedia('(prefers-color-scheme: dark)'), 'change')

type FactoryClass<T extends MapFactory> = abstract new (...base: never[]) => T

/**
 * Controls an open map. Pages use `view` to move the map, and `getFeature` to get the factory that draws a certain kind
 * of object.
 */
export class MapController {
  /** Called first for each tap. Returns whether it has handled the tap. */
  onAnyTap: ((point: LocationCoordinates) => boolean) | undefined
  /** Called if nothing else has handled the tap. */
  onMapTap: ((point: LocationCoordinates) => void) | undefined
  /** The classes that draw the objects on the map, in groups. A tap is first offered to the first group. */
  readonly #groups: readonly (readonly MapFactory[])[]
  readonly #factories: readonly MapFactory[]
  readonly #disposables = new DisposableResources()
  #style: MapStyleType
  readonly view: MapView
  readonly ornaments = new BehaviorSubject<MapOrnaments>({})
  /** Rotates the map with the phone. */
  readonly compassFollow: MapCompassModeController
  /** Resolves when the first map style is loaded. Never resolves if the map is closed before. */
  readonly ready: Promise<unknown>

  constructor(
    container: HTMLElement,
    private readonly configuration: ConfigModel,
  ) {
    const { point, services, features, style, theme } = configuration
    this.view = this.#disposables.add(new MapView(container, point, services))
    this.compassFollow = this.#disposables.add(
      new MapCompassModeController(compassSensor.headings, move => this.view.moveCamera(move)),
    )
    this.#groups = createMapFeatures(this.view, features)
    this.#factories = this.#groups.flat()
    for (const factory of this.#factories) this.#disposables.add(factory)
    this.#disposables.add(this.view.taps.subscribe(screen => void this.#dispatchTap(screen)))
    if (theme === 'system')
      this.#disposables.add(colorSchemeChanges.subscribe(() => this.#style === 'light' && this.applyStyle('light')))
    this.#style = style
    this.ready = this.view.base.ready
    void this.applyStyle(style)
  }

  /** The style that was chosen last. It may still be loading. */
  get style(): MapStyleType {
    return this.#style
  }

  /**
   * Changes the map style. If the new style can't be loaded, the current one stays and the user sees a message. If
   * this is called again while a style is loading, only the style of the last call is applied.
   */
  async applyStyle(style: MapStyleType): Promise<void> {
    this.#style = style
    const load =
      this.#styleLoaderOf(style) ?? (this.view.base.hasRequestedStyle ? undefined : this.#styleLoaderOf('satellite'))
    if (load) await this.view.base.show(load)
    for (const factory of this.#factories) {
      if (factory instanceof LandInfoMapStyleFactory) factory.setChosen(factory === this.#landFactoryOf(this.#style))
    }
    this.getFeature(HillshadeOverlayFactory, 'hillshade')?.setShown(this.#style === 'lidar')
    this.getFeature(CommonOverlaysFactory, 'lidar')?.setShown(this.#style === 'lidar')
  }

  #styleLoaderOf(style: MapStyleType): MapStyleLoader | undefined {
    // Lidar needs no style of its own, since it is an overlay over the current map.
    if (style === 'lidar') return undefined
    if (style === 'hunting' || style === 'public' || style === 'private') return this.#landFactoryOf(style)?.style
    const { theme = 'light' } = this.configuration
    return getBaseMapStyleLoader(style === 'monthlySatellite' ? 'satellite' : style, theme)
  }

  #landFactoryOf(style: MapStyleType): LandInfoMapStyleFactory | undefined {
    if (style === 'hunting') return this.getFeature(HuntingLandsStyleFactory)
    if (style === 'public') return this.getFeature(PublicLandsStyleFactory)
    return style === 'private' ? this.getFeature(PrivateLandsStyleFactory) : undefined
  }

  /**
   * Returns the map's instance of the class `factory`. If there are several instances, pass `name`, the instance's
   * name in the map's configuration.
   */
  getFeature<T extends MapFactory>(factory: FactoryClass<T>, name?: string): T | undefined {
    return this.#factories.find((each): each is T => each instanceof factory && each.name === name)
  }

  /**
   * Passes a tap to the factories (the classes that draw the map's objects) until one of them handles it. The group
   * with the topmost objects comes first. In each group, objects under the finger come before objects near it.
   */
  async #dispatchTap(screen: ScreenPoint): Promise<void> {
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
    this.#disposables.dispose()
  }
}
