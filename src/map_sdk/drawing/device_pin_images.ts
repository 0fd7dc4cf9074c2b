import { colors } from '../../theme/colors'
import { createCanvasImageData, type MapIconRegistry } from '../engine/map_icon_registry'

/** SVG paths on a grid of 24 × 24, drawn with a line width of 2. */
const glyphs = {
  camera_pin:
    'M7 3h10a1 1 0 0 1 1 1v16a1 1 0 0 1-1 1H7a1 1 0 0 1-1-1V4a1 1 0 0 1 1-1z M15 9a3 3 0 1 1-6 0a3 3 0 1 1 6 0z M10 17h4',
  feeder_pin: 'M6 3h12v7l-4 4h-4l-4-4z M9 14l-3 7 M15 14l3 7 M12 18v.01',
  ws_pin: 'M12 9v12 M8 21h8 M12 9L5 5 M12 9l7-4 M12 9V3 M5 5v.01 M19 5v.01 M12 3v.01',
}

/** Adds a normal and a selected pin for each kind of device. Also adds the sector that shows a camera's direction. */
export function registerDevicePinImages(images: MapIconRegistry): void {
  for (const [id, glyph] of Object.entries(glyphs)) {
    images.register(id, () => paintPin(glyph, 15, colors.surface))
    images.register(`${id}_selected`, () => paintPin(glyph, 20, colors.primaryContainer))
  }
  images.register('camera_direction', () => paintSector(44))
}

function paintPin(glyph: string, radius: number, color: string): ImageData {
  const size = radius * 2 + 4
  return createCanvasImageData(size, size, canvas => {
    canvas.translate(size / 2, size / 2)
    canvas.beginPath()
    canvas.arc(0, 0, radius, 0, 2 * Math.PI)
    canvas.fillStyle = color
    canvas.fill()
    canvas.lineWidth = 2
    canvas.strokeStyle = colors.primary
    canvas.stroke()
    const scale = (radius * 1.3) / 24
    canvas.scale(scale, scale)
    canvas.translate(-12, -12)
    canvas.lineCap = 'round'
    canvas.lineJoin = 'round'
    canvas.lineWidth = 2
    canvas.stroke(new Path2D(glyph))
  })
}

/** Draws the sector that shows a camera's direction. It points up, so that the map can rotate it by that direction. */
function paintSector(radius: number): ImageData {
  const size = radius * 2
  return createCanvasImageData(size, size, canvas => {
    canvas.translate(radius, radius)
    const light = canvas.createRadialGradient(0, 0, 10, 0, 0, radius)
    light.addColorStop(0, 'rgb(255 255 255 / 85%)')
    light.addColorStop(1, 'rgb(255 255 255 / 10%)')
    canvas.fillStyle = light
    canvas.beginPath()
    canvas.moveTo(0, 0)
    canvas.arc(0, 0, radius, (-Math.PI * 2) / 3, -Math.PI / 3)
    canvas.fill()
  })
}
