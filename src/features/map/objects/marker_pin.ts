import type { MarkerIconSource } from '../../../map_sdk/drawing/markers_factory'
import { createCanvasImageData } from '../../../map_sdk/engine/map_icon_registry'
import { convertArgbToCssColor } from '../../../models/map_objects/argb_color'
import type { MarkerAppearance } from './marker_draft'
import { markerGlyphs } from './marker_glyphs'

export const markerPinSvgPath = 'M16 38C11.5 31 0 26 0 16a16 16 0 1 1 32 0c0 10-11.5 15-16 22z'
const [width, height] = [32, 38]
const middle = 16
const badgeRadius = 12
const glyphPx = 17

export interface MarkerPinStyle extends MarkerAppearance {
  readonly subtype: string
}

/** Returns the map icon of a marker. Markers that look the same share one icon. */
export function createMarkerPinIcon({ subtype, color, fillColor, fillOpacity }: MarkerPinStyle): MarkerIconSource {
  return {
    key: `pin_${subtype}_${color}_${fillColor}_${fillOpacity}`,
    draw: () =>
      createCanvasImageData(width, height, canvas => {
        const pin = new Path2D(markerPinSvgPath)
        canvas.fillStyle = convertArgbToCssColor(color, fillOpacity)
        canvas.fill(pin)
        const disc = (radius: number, style: string) => {
          canvas.fillStyle = style
          canvas.beginPath()
          canvas.arc(middle, middle, radius, 0, 2 * Math.PI)
          canvas.fill()
        }
        disc(badgeRadius + 2, `rgb(0 0 0 / ${25 * fillOpacity}%)`)
        disc(badgeRadius, convertArgbToCssColor(fillColor, fillOpacity))
        const glyph = markerGlyphs[subtype]
        if (!glyph) return
        canvas.translate(middle - glyphPx / 2, middle - glyphPx / 2)
        canvas.scale(glyphPx / 512, glyphPx / 512)
        canvas.fillStyle = '#000'
        canvas.fill(new Path2D(glyph))
      }),
  }
}
