import type { RasterSourceSpecification } from 'maplibre-gl'
import { BehaviorSubject, filter, interval, type Subscription, take } from 'rxjs'
import type { Value } from '../../kernel/state'
import type { Sheet } from '../engine/scene'
import { MapFactory } from '../map_factory'

interface Picture {
  readonly id: string
  readonly sheet: Sheet
}

const lookMs = 150

/** Something that lies over the base map. One picture stays until the next one is complete. */
export abstract class OverlayFactory extends MapFactory {
  #shown: Picture | undefined
  /** Lies there unseen and waits for its last piece. */
  #next: Picture | undefined
  #arrival: Subscription | undefined
  readonly #isLoading = new BehaviorSubject(false)
  /** Whether what is wanted isn't wholly there yet. */
  readonly isLoading: Value<boolean> = this.#isLoading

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
    this.show(id, {
      floor: 'overlay',
      order: order + extraOrder,
      sources: { [id]: source },
      layers: [{ id, type: 'raster', source: id, paint: { 'raster-opacity': opacity } }],
    })
  }

  /** The latest wish counts; one before that is still on its way is dropped. */
  protected show(id: string, sheet: Sheet): void {
    if (id === (this.#next ?? this.#shown)?.id) return
    this.#dropNext()
    if (id === this.#shown?.id) return
    const { minZoom, maxZoom } = this.feature.properties ?? {}
    const picture = { id, sheet }
    this.view.scene.draw(id, this.#shown ? unseen(sheet) : sheet)
    this.view.limitZoom(id, { minZoom, maxZoom })
    if (this.#shown) this.#next = picture
    else this.#shown = picture
    this.#isLoading.next(true)
    const sources = Object.keys(sheet.sources)
    this.#arrival = interval(lookMs)
      .pipe(
        filter(() => sources.every(source => this.view.isLoaded(source))),
        take(1),
      )
      .subscribe(() => this.#complete())
  }

  #complete(): void {
    this.#isLoading.next(false)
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
    this.#isLoading.next(false)
    if (this.#next) this.#erase(this.#next)
    this.#next = undefined
  }

  #erase({ id }: Picture): void {
    this.view.scene.erase(id)
    this.view.limitZoom(id, undefined)
  }

  override dispose(): void {
    this.#arrival?.unsubscribe()
  }
}

const unseen = (sheet: Sheet): Sheet => ({
  ...sheet,
  layers: sheet.layers.map(layer =>
    layer.type === 'raster' ? { ...layer, paint: { ...layer.paint, 'raster-opacity': 0 } } : layer,
  ),
})
