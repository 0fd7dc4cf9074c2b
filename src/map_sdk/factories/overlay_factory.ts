import type { RasterSourceSpecification } from 'maplibre-gl'
import type { Sheet } from '../engine/scene'
import { MapFactory } from '../map_factory'

/** How long the old picture stays under a new one, so that the map doesn't blink. */
const crossFadeMs = 300

/** Something that lies over the base map. New tiles come before the old ones go. */
export abstract class OverlayFactory extends MapFactory {
  /** The newest is last. */
  #ids: readonly string[] = []
  #fading: ReturnType<typeof setTimeout> | undefined

  get isShown(): boolean {
    return this.#ids.length > 0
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

  protected show(id: string, sheet: Sheet): void {
    if (id === this.#ids.at(-1)) return
    const { minZoom, maxZoom } = this.feature.properties ?? {}
    this.view.scene.draw(id, sheet)
    this.view.limitZoom(id, { minZoom, maxZoom })
    this.#ids = [...this.#ids.filter(other => other !== id), id]
    clearTimeout(this.#fading)
    this.#fading = setTimeout(() => this.#keepOnly(id), crossFadeMs)
  }

  hide(): void {
    this.#keepOnly(undefined)
  }

  #keepOnly(id: string | undefined): void {
    clearTimeout(this.#fading)
    for (const other of this.#ids) {
      if (other === id) continue
      this.view.scene.erase(other)
      this.view.limitZoom(other, undefined)
    }
    this.#ids = this.#ids.filter(other => other === id)
  }

  override dispose(): void {
    clearTimeout(this.#fading)
  }
}
