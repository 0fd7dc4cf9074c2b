import type { RasterSourceSpecification } from 'maplibre-gl'
import { BehaviorSubject, filter, interval, type Subscription, switchMap, take, tap, timer } from 'rxjs'
import type { ObservableValue } from '../../kernel/state'
import type { LayerGroup } from '../engine/map_layer_manager'
import type { MapTileRequestResult } from '../engine/map_request_handler'
import { MapFactory } from '../map_factory'
import type { MapTileCoordinates } from '../map_view'

interface Overlay {
  readonly id: string
  readonly layerGroup: LayerGroup
  /** URL template of the overlay's tiles. */
  readonly tiles?: string | undefined
}

/** `failed`: some or all tiles are missing. The user has to know this, since an empty radar looks like a dry day. */
type OverlayProgress = 'loading' | 'complete' | 'failed'

const checkIntervalMs = 150
const retryMs = 15_000

/** Base class of overlays, such as weather. The current overlay stays while the next one is loading. */
export abstract class TileOverlayFactory extends MapFactory {
  #shown: Overlay | undefined
  /** The overlay that will replace `#shown`. It is already on the map, but invisible while its tiles are loading. */
  #next: Overlay | undefined
  #loading: Subscription | undefined
  readonly #progress = new BehaviorSubject<OverlayProgress>('complete')
  /** Progress of the overlay that was requested last. */
  readonly progress: ObservableValue<OverlayProgress> = this.#progress
  #isComplete = true
  /** Whether the service has tiles for this overlay. `missing`: none of the tiles requested so far exists. */
  #content: 'unknown' | 'missing' | 'there' = 'unknown'
  #refused: MapTileCoordinates[] = []
  /** Repeats the requests for refused tiles until the service has delivered all of them. */
  #retry: Subscription | undefined
  readonly #tileResults = this.view.tileResults.subscribe(({ url, outcome }) => {
    const { tiles } = this.#next ?? this.#shown ?? {}
    const tile = tiles && tileOf(tiles, url)
    if (!tile) return
    if (outcome === 'refused') this.#refused.push(tile)
    if (outcome === 'came') this.#content = 'there'
    if (outcome === 'missing' && this.#content === 'unknown') this.#content = 'missing'
    this.#updateProgress(outcome)
  })

  get isShown(): boolean {
    return this.#shown !== undefined
  }

  /** Shows an overlay of raster tiles. The URL may use either common kind of placeholders: `{z}` or `{TileMatrix}`. */
  protected showTiles(id: string, url: string, extraOrder = 0): void {
    const { order = 1, opacity = 1, minZoom, maxZoom } = this.feature.properties ?? {}
    const source: RasterSourceSpecification = {
      type: 'raster',
      tiles: [url.replace('TileMatrix', 'z').replace('TileCol', 'x').replace('TileRow', 'y')],
      tileSize: 256,
      ...(minZoom !== undefined && { minzoom: minZoom }),
      ...(maxZoom !== undefined && { maxzoom: maxZoom }),
    }
    const layerGroup: LayerGroup = {
      level: 'overlay',
      order: order + extraOrder,
      sources: { [id]: source },
      layers: [{ id, type: 'raster', source: id, paint: { 'raster-opacity': opacity } }],
    }
    this.show(id, layerGroup, source.tiles?.[0])
  }

  /** Shows an overlay. Cancels the previous one if it is still loading. */
  protected show(id: string, layerGroup: LayerGroup, tiles?: string): void {
    if (id === (this.#next ?? this.#shown)?.id) return
    this.#dropNext()
    if (id === this.#shown?.id) return
    const { minZoom, maxZoom } = this.feature.properties ?? {}
    const overlay = { id, layerGroup, tiles }
    this.view.scene.draw(id, this.#shown ? invisible(layerGroup) : layerGroup)
    this.view.limitZoom(id, { minZoom, maxZoom })
    if (this.#shown) this.#next = overlay
    else this.#shown = overlay
    this.#isComplete = false
    this.#content = 'unknown'
    this.#progress.next('loading')
    const sources = Object.keys(layerGroup.sources)
    this.#loading = interval(checkIntervalMs)
      .pipe(
        filter(() => sources.every(source => this.view.isLoaded(source))),
        take(1),
      )
      .subscribe(() => this.#complete())
  }

  /**
   * Called when the engine has loaded all tiles. The engine also counts refused tiles as loaded, so `progress` may
   * already be `failed`.
   */
  #complete(): void {
    this.#isComplete = true
    if (this.#progress.value === 'loading') this.#progress.next(this.#content === 'missing' ? 'failed' : 'complete')
    this.#showNext()
  }

  /**
   * Updates `progress` after a tile request. If the new overlay fails, it still replaces the previous one, which would
   * show the weather of another hour.
   */
  #updateProgress(outcome: MapTileRequestResult['outcome']): void {
    if (outcome === 'refused') this.#retryRefused()
    const isFailed =
      this.#retry !== undefined || outcome === 'late' || (this.#isComplete && this.#content === 'missing')
    const progress = isFailed ? 'failed' : this.#isComplete ? 'complete' : 'loading'
    if (progress !== this.#progress.value) this.#progress.next(progress)
    if (isFailed) this.#showNext()
  }

  /** Requests refused tiles again after a while, which the engine itself never does. */
  #retryRefused(): void {
    this.#retry ??= timer(retryMs)
      .pipe(
        tap(() => this.view.refreshTiles(this.#shown?.id ?? '', this.#refused.splice(0))),
        switchMap(() => interval(checkIntervalMs)),
        filter(() => this.view.isLoaded(this.#shown?.id ?? '')),
        take(1),
      )
      .subscribe(() => {
        this.#retry = undefined
        if (this.#refused.length > 0) this.#retryRefused()
        else this.#updateProgress('came')
      })
  }

  #showNext(): void {
    const next = this.#next
    if (!next) return
    const previous = this.#shown
    this.view.scene.draw(next.id, next.layerGroup)
    this.#shown = next
    this.#next = undefined
    if (previous) this.#erase(previous)
  }

  hide(): void {
    this.#dropNext()
    if (this.#shown) this.#erase(this.#shown)
    this.#shown = undefined
  }

  #dropNext(): void {
    this.#loading?.unsubscribe()
    this.#retry?.unsubscribe()
    this.#retry = undefined
    this.#refused = []
    this.#isComplete = true
    this.#progress.next('complete')
    if (this.#next) this.#erase(this.#next)
    this.#next = undefined
  }

  #erase({ id }: Overlay): void {
    this.view.scene.erase(id)
    this.view.limitZoom(id, undefined)
  }

  override dispose(): void {
    this.#loading?.unsubscribe()
    this.#retry?.unsubscribe()
    this.#tileResults.unsubscribe()
  }
}

/** Returns the tile that a URL belongs to. Undefined if the URL belongs to another overlay. */
function tileOf(tiles: string, url: string): MapTileCoordinates | undefined {
  const parts = tiles.split(/\{\w+\}/).map(part => part.replace(/[.*+?^${}()|[\]\\]/g, '\\$&'))
  const numbers = new RegExp(parts.join('(\\d+)')).exec(url)?.slice(1).map(Number)
  const names: readonly string[] = tiles.match(/\{\w+\}/g) ?? []
  const numberOf = (name: string) => numbers?.[names.indexOf(name)] ?? 0
  return numbers && { x: numberOf('{x}'), y: numberOf('{y}'), z: numberOf('{z}') }
}

const invisible = (layerGroup: LayerGroup): LayerGroup => ({
  ...layerGroup,
  layers: layerGroup.layers.map(layer =>
    layer.type === 'raster' ? { ...layer, paint: { ...layer.paint, 'raster-opacity': 0 } } : layer,
  ),
})
