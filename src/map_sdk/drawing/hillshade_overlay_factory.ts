import { elevationTilesetUrl } from '../engine/base_style'
import type { HexColorStringOrNumber, MapContentDisplayOptions } from '../map_content_and_services'
import { MapFactory } from '../map_factory'

/** Shades the terrain with light and shadow. */
export class HillshadeOverlayFactory extends MapFactory {
  setShown(isShown: boolean): void {
    if (isShown) this.#draw()
    else this.view.scene.erase('hillshade')
  }

  #draw(): void {
    const { url = elevationTilesetUrl, properties = {} } = this.feature
    const { minZoom, maxZoom } = properties
    this.view.scene.draw('hillshade', {
      level: 'overlay',
      order: 1,
      sources: { 'hillshade-source': { type: 'raster-dem', url } },
      layers: [
        {
          id: 'hillshade-layer',
          type: 'hillshade',
          source: 'hillshade-source',
          paint: paintOf(properties),
          ...(minZoom !== undefined && { minzoom: minZoom }),
          ...(maxZoom !== undefined && { maxzoom: maxZoom }),
        },
      ],
    })
  }
}

function paintOf(properties: MapContentDisplayOptions): object {
  const colors = (['accent', 'highlight', 'shadow'] as const).flatMap(part => {
    const color = properties[`hillshade-${part}-color`]
    return color === undefined ? [] : [[`hillshade-${part}-color`, cssColor(color)]]
  })
  const plain = (['exaggeration', 'illumination-direction'] as const).flatMap(part => {
    const value = properties[`hillshade-${part}`]
    return value === undefined ? [] : [[`hillshade-${part}`, value]]
  })
  const anchor = properties['hillshade-illumination-anchor']?.toLowerCase()
  return { ...Object.fromEntries([...colors, ...plain]), ...(anchor && { 'hillshade-illumination-anchor': anchor }) }
}

/** Converts "#918989", "0x918989" or a number to a CSS color. Drops an alpha value at the start. */
function cssColor(color: HexColorStringOrNumber): string {
  const digits = typeof color === 'number' ? color.toString(16) : color.replace(/^(#|0?x)/i, '')
  return `#${digits.padStart(6, '0').slice(-6)}`
}
