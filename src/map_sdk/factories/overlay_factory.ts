import type { RasterSourceSpecification } from 'maplibre-gl'
import { BehaviorSubject, filter, interval, type Subscription, switchMap, take, tap, timer } from 'rxjs'
import type { Value } from '../../kernel/state'
import type { LandAnswer } from '../engine/map_requests'
import type { Sheet } from '../engine/scene'
import { MapFactory } from '../map_factory'
import type { TilePlace } from '../map_view'

interface Picture {
  readonly id: string
  readonly sheet: Sheet
  /** The address of its pieces, with names for their numbers. */
  readonly tiles?: string | undefined
}

/** `failed`: what lies there has holes, or is missing. An empty radar would look like a dry day. */
export type OverlayProgress = 'loading' | 'complete' | 'failed'

const lookMs = 150
const retryMs = 15_000

/** Something that lies over the base map. One picture stays until the next one is complete. */
export abstract class OverlayFactory extends MapFactory {
  #shown: Picture | undefined
  /** Lies there unseen and waits for its last piece. */
  #next: Picture | undefined
  #arrival: Subscription | undefined
  readonly #progress = new BehaviorSubject<OverlayProgress>('complete')
  /** How far what is wanted has come. */
  readonly progress: Value<OverlayProgress> = this.#progress
  #isComplete = true
  /** `missing` if the service has none of the tiles so far. */
  #content: 'unknown' | 'missing' | 'there' = 'unknown'
  /** Tiles that the service refused. */
  #refused: TilePlace[] = []
  /** Runs from the first refused tile until none is refused any more. */
  #retry: Subscription | undefined
  readonly #hearing = this.view.answers.subscribe(({ url, outcome }) => {
    const { tiles } = this.#next ?? this.#shown ?? {}
    const place = tiles && placeOf(tiles, url)
    if (!place) return
    if (outcome === 'refused') this.#refused.push(place)
    if (outcome === 'came') this.#content = 'there'
    if (outcome === 'missing' && this.#content === 'unknown') this.#content = 'missing'
    this.#hear(outcome)
  })

  get isShown(): boolean {
    return this.#shown !== undefined
  }

  /** Addresses may name a tile in the words of other services. */
  protected showTiles(id: string, url: string, extraOrder = 0): void {
    const { order = 1, opacity = 1, minZoom, maxZoom } = this.feature.properties ?? {}
    const source: RasterSourceSpecification = {
      type: 'raster',
      tiles: [url.replace('TileMatrix', 'z').replace('TileCol', 'x').replace('TileRow', 'y')],
      tileSize: 256,
      ...(minZoom !== undefined && { minzoom: minZoom }),
      ...(maxZoom !== undefined && { maxzoom: maxZoom }),
    }
    const sheet: Sheet = {
      floor: 'overlay',
      order: order + extraOrder,
      sources: { [id]: source },
      layers: [{ id, type: 'raster', source: id, paint: { 'raster-opacity': opacity } }],
    }
    this.show(id, sheet, source.tiles?.[0])
  }

  /** The latest wish counts; one before that is still on its way is dropped. */
  protected show(id: string, sheet: Sheet, tiles?: string): void {
    if (id === (this.#next ?? this.#shown)?.id) return
    this.#dropNext()
    if (id === this.#shown?.id) return
    const { minZoom, maxZoom } = this.feature.properties ?? {}
    const picture = { id, sheet, tiles }
    this.view.scene.draw(id, this.#shown ? unseen(sheet) : sheet)
    this.view.limitZoom(id, { minZoom, maxZoom })
    if (this.#shown) this.#next = picture
    else this.#shown = picture
    this.#isComplete = false
    this.#content = 'unknown'
    this.#progress.next('loading')
    const sources = Object.keys(sheet.sources)
    this.#arrival = interval(lookMs)
      .pipe(
        filter(() => sources.every(source => this.view.isLoaded(source))),
        take(1),
      )
      .subscribe(() => this.#complete())
  }

  /** The engine counts what is refused as there. */
  #complete(): void {
    this.#isComplete = true
    if (this.#progress.value === 'loading') this.#progress.next(this.#content === 'missing' ? 'failed' : 'complete')
    this.#showNext()
  }

  /** The former picture isn't left in the place of one that doesn't come: it tells of another hour. */
  #hear(outcome: LandAnswer['outcome']): void {
    if (outcome === 'refused') this.#retryRefused()
    const isFailed =
      this.#retry !== undefined || outcome === 'late' || (this.#isComplete && this.#content === 'missing')
    const progress = isFailed ? 'failed' : this.#isComplete ? 'complete' : 'loading'
    if (progress !== this.#progress.value) this.#progress.next(progress)
    if (isFailed) this.#showNext()
  }

  /** The engine itself never requests a refused tile again. */
  #retryRefused(): void {
    this.#retry ??= timer(retryMs)
      .pipe(
        tap(() => this.view.refreshTiles(this.#shown?.id ?? '', this.#refused.splice(0))),
        switchMap(() => interval(lookMs)),
        filter(() => this.view.isLoaded(this.#shown?.id ?? '')),
        take(1),
      )
      .subscribe(() => {
        this.#retry = undefined
        if (this.#refused.length > 0) this.#retryRefused()
        else this.#hear('came')
      })
  }

  #showNext(): void {
    const next = this.#next
    if (!next) return
    const former = this.#shown
    this.view.scene.draw(next.id, next.sheet)
    this.#shown = next
    this.#next = undefined
    if (former) this.#erase(former)
  }

  hide(): void {
    this.#dropNext()
    if (this.#shown) this.#erase(this.#shown)
    this.#shown = undefined
  }

  #dropNext(): void {
    this.#arrival?.unsubscribe()
    this.#retry?.unsubscribe()
    this.#retry = undefined
    this.#refused = []
    this.#isComplete = true
    this.#progress.next('complete')
    if (this.#next) this.#erase(this.#next)
    this.#next = undefined
  }

  #erase({ id }: Picture): void {
    this.view.scene.erase(id)
    this.view.limitZoom(id, undefined)
  }

  override dispose(): void {
    this.#arrival?.unsubscribe()
    this.#retry?.unsubscribe()
    this.#hearing.unsubscribe()
  }
}

/** Which tile an address belongs to. Undefined if it's one of another overlay. */
function placeOf(tiles: string, url: string): TilePlace | undefined {
  const parts = tiles.split(/\{\w+\}/).map(part => part.replace(/[.*+?^${}()|[\]\\]/g, '\\$&'))
  const numbers = new RegExp(parts.join('(\\d+)')).exec(url)?.slice(1).map(Number)
  const names: readonly string[] = tiles.match(/\{\w+\}/g) ?? []
  const numberOf = (name: string) => numbers?.[names.indexOf(name)] ?? 0
  return numbers && { x: numberOf('{x}'), y: numberOf('{y}'), z: numberOf('{z}') }
}

const unseen = (sheet: Sheet): Sheet => ({
  ...sheet,
  layers: sheet.layers.map(layer =>
    layer.type === 'raster' ? { ...layer, paint: { ...layer.paint, 'raster-opacity': 0 } } : layer,
  ),
})
