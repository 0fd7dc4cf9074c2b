import type { Map as MapLibre } from 'maplibre-gl'
import { reportError } from '../../kernel/error_reporting'

type Image = ImageData | ImageBitmap
type MakeImage = () => Image | Promise<Image>

/** Image pixels per CSS pixel. */
const pixelRatio = 3

/** The images of pins and markers. Each is drawn when the map first needs it, and again after a change of style. */
export class MapIconRegistry {
  readonly #makers = new Map<string, MakeImage>()

  register(id: string, make: MakeImage): void {
    if (!this.#makers.has(id)) this.#makers.set(id, make)
  }

  attach(map: MapLibre): void {
    map.setMissingStyleImageResolver(async id => {
      const make = this.#makers.get(id)
      if (!make) return
      try {
        const image = await make()
        // Checks whether the image can still be added. While it was drawn, the style may have been removed, or the same
        // image may have been added for another layer.
        if (map.getLayer('first_overlay_layer') && !map.hasImage(id)) map.addImage(id, image, { pixelRatio })
      } catch (error) {
        reportError(`map image ${id}`, error)
      }
    })
  }
}

/** Draws an image. Width and height are in CSS pixels. */
export function createCanvasImageData(
  width: number,
  height: number,
  paint: (canvas: CanvasRenderingContext2D) => void,
): ImageData {
  const canvas = document.createElement('canvas')
  canvas.width = width * pixelRatio
  canvas.height = height * pixelRatio
  const context = canvas.getContext('2d', { willReadFrequently: true })
  if (!context) throw new Error('The browser has no canvas')
  context.scale(pixelRatio, pixelRatio)
  paint(context)
  return context.getImageData(0, 0, canvas.width, canvas.height)
}
