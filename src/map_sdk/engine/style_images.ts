import type { Map as MapLibre } from 'maplibre-gl'
import { reportFault } from '../../kernel/faults'

type Image = ImageData | ImageBitmap
type MakeImage = () => Image | Promise<Image>

/** Images are drawn for screens of this sharpness. */
const pixelRatio = 3

/** The pictures of pins and markers. Each is made when the map first needs it, also after a change of style. */
export class StyleImages {
  readonly #makers = new Map<string, MakeImage>()

  offer(id: string, make: MakeImage): void {
    if (!this.#makers.has(id)) this.#makers.set(id, make)
  }

  attach(map: MapLibre): void {
    map.setMissingStyleImageResolver(async id => {
      const make = this.#makers.get(id)
      if (!make) return
      try {
        const image = await make()
        // The style may have gone, or another layer has asked for the same one.
        if (map.getLayer('first_overlay_layer') && !map.hasImage(id)) map.addImage(id, image, { pixelRatio })
      } catch (error) {
        reportFault(`map image ${id}`, error)
      }
    })
  }
}

/** Paints an image of this size in the map's own pixels. */
export function paintImage(
  width: number,
  height: number,
  paint: (canvas: CanvasRenderingContext2D) => void,
): ImageData {
  const canvas = document.createElement('canvas')
  canvas.width = width * pixelRatio
  canvas.height = height * pixelRatio
  const context = canvas.getContext('2d', { willReadFrequently: true })
  if (!context) throw new Error('This browser has no canvas to draw on')
  context.scale(pixelRatio, pixelRatio)
  paint(context)
  return context.getImageData(0, 0, canvas.width, canvas.height)
}
