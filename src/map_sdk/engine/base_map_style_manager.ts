import type { ErrorEvent, Map as MapLibre, StyleSpecification } from 'maplibre-gl'
import {
  BehaviorSubject,
  distinctUntilChanged,
  exhaustMap,
  filter,
  firstValueFrom,
  fromEvent,
  interval,
  map as mapTo,
  merge,
  type Observable,
  race,
  type Subscription,
  takeWhile,
  timer,
} from 'rxjs'
import { reportError } from '../../kernel/error_reporting'
import type { ObservableValue } from '../../kernel/state'
import { builtInWorldMapStyle } from '../world/world_style'
import type { MapStyleLoader } from './base_style'
import { waitBeforeRetry } from './cached_fetch'
import type { MapLayerManager } from './map_layer_manager'
import type { MapTileRequestResult } from './map_request_handler'
import type { MapServiceConfig } from './map_services'

/**
 * - `loading`: the requested style is loading
 * - `shown`: the requested style is loaded
 * - `simple`: loading has failed or takes long, and the built-in world map is shown; may still change to `shown`
 * - `failed`: loading has failed or takes long, and the previous style is shown; may still change to `shown`
 */
type BaseMapState = 'loading' | 'shown' | 'simple' | 'failed'

/** If no style is loaded after this time, the built-in world map is shown. */
const fallbackDelayMs = 700
const loadingLimitMs = 10_000
const checkIntervalMs = 1000
/** The engine's messages about an invalid style begin with the path of the invalid part. */
const invalidStylePart = /^(layers\[\d+\]|sources|glyphs|sprite|terrain)(?=[.:[])/

/**
 * Loads the base style, which is below everything else on the map. Retries until the style is loaded or another one is
 * requested. Until then, the map keeps the previous style or, if there is none, shows the built-in world map.
 */
export class BaseMapStyleManager {
  readonly #state = new BehaviorSubject<BaseMapState>('loading')
  readonly state: ObservableValue<BaseMapState> = this.#state
  readonly #shownMap = new BehaviorSubject<'nothing' | 'world' | 'wanted'>('nothing')
  /** What is shown now. `world`: the built-in world map. `wanted`: a requested style. */
  readonly shownMap: ObservableValue<'nothing' | 'world' | 'wanted'> = this.#shownMap
  readonly #hasMissingTiles = new BehaviorSubject(false)
  /** Whether tiles of the base style are still missing in the visible part of the map. */
  readonly hasMissingTiles: ObservableValue<boolean> = this.#hasMissingTiles
  /** Resolves when the first style is loaded. */
  readonly ready: Promise<unknown>
  #latestStyle: StyleSpecification = builtInWorldMapStyle
  readonly #lateTiles: Subscription
  #currentLoad: AbortController | undefined

  constructor(
    private readonly map: MapLibre,
    private readonly scene: MapLayerManager,
    private readonly services: MapServiceConfig,
    tileResults: Observable<MapTileRequestResult>,
  ) {
    this.ready = firstValueFrom(fromEvent(map, 'style.load'))
    // Check the tiles of the base style: a late tile may also belong to an overlay, or be outside the visible part of
    // the map.
    const isMissingTiles = () =>
      Object.keys(this.#latestStyle.sources).some(id => map.getSource(id) !== undefined && !map.isSourceLoaded(id))
    this.#lateTiles = tileResults
      .pipe(
        filter(({ outcome }) => outcome === 'late'),
        exhaustMap(() => interval(checkIntervalMs).pipe(mapTo(isMissingTiles), takeWhile(Boolean, true))),
        distinctUntilChanged(),
      )
      .subscribe(this.#hasMissingTiles)
  }

  get hasRequestedStyle(): boolean {
    return this.#currentLoad !== undefined
  }

  /** Resolves when the style is shown, when it takes too long, or when another one is requested. */
  async show(load: MapStyleLoader): Promise<void> {
    this.#currentLoad?.abort()
    this.#currentLoad = new AbortController()
    const { signal } = this.#currentLoad
    this.#state.next('loading')
    const loading = this.#loadWithRetries(load, signal)
    if (this.#shownMap.value === 'nothing') {
      await Promise.race([loading, pause(fallbackDelayMs, signal)])
      if (this.#shownMap.value === 'nothing' && !signal.aborted) await this.#showWorldMap()
    }
    const isSettled = firstValueFrom(this.#state.pipe(filter(state => state !== 'loading')))
    await Promise.race([isSettled, pause(loadingLimitMs, signal)])
    if (!signal.aborted && this.#state.value === 'loading') this.#showFailure()
  }

  async #loadWithRetries(load: MapStyleLoader, signal: AbortSignal): Promise<void> {
    for (let tries = 0; !signal.aborted; tries += 1) {
      try {
        const style = await load(this.services, signal)
        if (signal.aborted) return
        await this.#setStyle(style, 'wanted')
        if (!signal.aborted) this.#state.next('shown')
        return
      } catch (error) {
        if (signal.aborted) return
        if (tries === 0) reportError('map style', error)
        // Usually, the failure is only shown after a time limit. It's shown at once if the map still shows the style
        // that was requested before, or if the phone is offline.
        if (this.#shownMap.value === 'wanted' || !navigator.onLine) this.#showFailure()
      }
      await waitBeforeRetry(tries, signal).catch(() => {})
    }
  }

  #showFailure(): void {
    this.#state.next(this.#shownMap.value === 'wanted' ? 'failed' : 'simple')
  }

  #showWorldMap(): Promise<void> {
    return this.#setStyle(builtInWorldMapStyle, 'world')
  }

  /**
   * Shows a style. The engine refuses a whole style, and then shows nothing, if it doesn't support one of the layers.
   * These layers are left out. Rejects if the engine refuses the rest, too.
   */
  async #setStyle(style: StyleSpecification, ground: 'world' | 'wanted'): Promise<void> {
    const previousMap = this.#shownMap.value
    this.#latestStyle = style
    this.#shownMap.next(ground)
    let remaining = this.scene.compose(style)
    for (;;) {
      const invalidParts = await this.#tryStyle(remaining)
      if (this.#latestStyle !== style || invalidParts.length === 0) return
      const layers = remaining.layers.filter((_, at) => !invalidParts.includes(`layers[${at}]`))
      if (layers.length === remaining.layers.length) break
      remaining = { ...remaining, layers }
    }
    if (this.scene.isOnMap) this.#shownMap.next(previousMap)
    else if (ground === 'wanted') await this.#showWorldMap()
    throw new Error('Map service: invalid style')
  }

  /**
   * Passes a style to the engine. Resolves when the style is loaded or refused, with the parts that the engine doesn't
   * accept.
   */
  async #tryStyle(style: StyleSpecification): Promise<readonly string[]> {
    const invalidParts: string[] = []
    const errors = fromEvent<ErrorEvent>(this.map, 'error').subscribe(({ error }) => {
      const [part] = invalidStylePart.exec(error.message) ?? []
      if (part) invalidParts.push(part)
    })
    const refused = fromEvent(this.map, 'error').pipe(filter(() => invalidParts.length > 0))
    const result = firstValueFrom(merge(fromEvent(this.map, 'style.load'), refused))
    this.map.setStyle(style)
    // If the engine could change its current style, it has already done so. Otherwise it loads the new one later.
    if (!this.scene.isOnMap) await result
    errors.unsubscribe()
    return invalidParts
  }

  dispose(): void {
    this.#lateTiles.unsubscribe()
    this.#currentLoad?.abort()
  }
}

function pause(ms: number, signal: AbortSignal): Promise<unknown> {
  return firstValueFrom(race(timer(ms), fromEvent(signal, 'abort')))
}
