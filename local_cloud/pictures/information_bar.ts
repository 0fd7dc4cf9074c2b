/*
 * Paints the strip at the bottom of a photo straight onto the context it's given. The strip's
 * height is a share of the photo's height, and logo, text and moon are sized from it, so they
 * scale with the image. Everything is lined up on the strip's middle line, and the moon comes from
 * a helper that changes the fill color.
 */
import type { Shot } from './album'
import { barShare } from './without_bar'

/** Draws the information bar at the bottom of a photo: brand, temperature, moon phase and time. */
export function drawInformationBar(context: OffscreenCanvasRenderingContext2D, shot: Shot): void {
  const { width, height } = context.canvas
  const bar = Math.round(height * barShare)
  const middle = height - bar / 2
  const letters = bar * 0.6
  context.fillStyle = '#080808'
  context.fillRect(0, height - bar, width, bar)
  context.fillStyle = '#f2f2f2'
  context.textBaseline = 'middle'

  const mark = bar * 0.6
  context.beginPath()
  context.arc(bar * 0.75, middle, mark * 0.44, 0.9, 2 * Math.PI + 0.35)
  context.lineWidth = mark * 0.16
  context.strokeStyle = '#f08a24'
  context.stroke()
  context.beginPath()
  context.moveTo(bar * 0.75, middle)
  context.lineTo(bar * 0.75 + mark * 0.55, middle + mark * 0.5)
  context.stroke()
  context.font = `bold ${letters}px "Liberation Sans", Arial, sans-serif`
  context.letterSpacing = `${letters * 0.14}px`
  context.fillText('QUARROW', bar * 1.35, middle + letters * 0.06)

  context.letterSpacing = '0px'
  context.font = `${letters}px "Liberation Sans", Arial, sans-serif`
  context.textAlign = 'center'
  // For example, 50°F gives 18 * 5 / 9 = 10°C.
  const celsius = Math.round(((shot.temperatureF - 32) * 5) / 9)
  context.fillText(`${shot.temperatureF}°F  ${celsius}°C`, width * 0.47, middle + letters * 0.06)
  drawMoon(context, width * 0.62, middle, bar * 0.32, shot.moonPhase)
  // `drawMoon` leaves its own fill color behind, dark gray at a new moon, so the text color must
  // be set again.
  context.fillStyle = '#f2f2f2'
  context.textAlign = 'right'
  context.fillText(shot.clock, width - bar * 0.5, middle + letters * 0.06)
  context.textAlign = 'left'
}

function drawMoon(
  context: OffscreenCanvasRenderingContext2D,
  x: number,
  y: number,
  radius: number,
  phase: number,
): void {
  context.fillStyle = '#4a4a4a'
  context.beginPath()
  context.arc(x, y, radius, 0, 2 * Math.PI)
  context.fill()
  if (phase === 0) return
  // The illuminated part lies between the moon's edge and half an ellipse. The ellipse is narrowest at a half moon.
  const waxing = phase <= 4
  const terminator = Math.cos((phase / 4) * Math.PI)
  context.fillStyle = '#f2f2f2'
  context.beginPath()
  context.arc(x, y, radius, -Math.PI / 2, Math.PI / 2, !waxing)
  // The sign of `terminator` chooses the side on which the curve returns. Phase 1 gives 0.71 and
  // it returns on the right, which leaves a crescent. Phase 4 gives -1 and it returns on the left,
  // which fills the disc.
  context.ellipse(x, y, radius * Math.abs(terminator), radius, 0, Math.PI / 2, -Math.PI / 2, waxing === terminator > 0)
  context.fill()
}
