import type { Colour, Point } from './figure'
import { between, noise, type Random, seeded } from './random'

/** How a camera looks at its place. Lengths are shares of the picture's height; the eye's height is in metres. */
export interface Lens {
  focal: number
  horizon: number
  eyeHeight: number
}

const farthest = 100

/** Things that lie on the ground are painted before all that stands on it. */
export const farGround = 99

export function shaded(colour: Colour, by: number): Colour {
  return [colour[0] * by, colour[1] * by, colour[2] * by]
}

export function blended(a: Colour, b: Colour, share: number): Colour {
  return [a[0] + (b[0] - a[0]) * share, a[1] + (b[1] - a[1]) * share, a[2] + (b[2] - a[2]) * share]
}

export function oneOf(colours: readonly Colour[], random: Random): Colour {
  return colours[Math.floor(random() * colours.length)] ?? [0.5, 0.5, 0.5]
}

const css = ([red, green, blue]: Colour) =>
  `rgb(${Math.round(red * 255)} ${Math.round(green * 255)} ${Math.round(blue * 255)})`

const depthValue = (z: number) => 1 - Math.log(Math.min(farthest, Math.max(1, z))) / Math.log(farthest)

/**
 * Paints a place twice at once: its colours, and its relief (red: how near, green: how much the wind moves it, blue:
 * bare ground, a quarter of it: water), from which light, fog and flash are worked out later. Things are painted from
 * the far ones to the near ones.
 */
export class Landscape {
  readonly land: OffscreenCanvas
  readonly relief: OffscreenCanvas
  private readonly colours: OffscreenCanvasRenderingContext2D
  private readonly depths: OffscreenCanvasRenderingContext2D
  private readonly things: { z: number; paint: () => void }[] = []

  constructor(
    readonly width: number,
    readonly height: number,
    readonly lens: Lens,
    readonly snow: boolean,
  ) {
    this.land = new OffscreenCanvas(width, height)
    this.relief = new OffscreenCanvas(width, height)
    const colours = this.land.getContext('2d', { willReadFrequently: true })
    const depths = this.relief.getContext('2d', { willReadFrequently: true })
    if (!colours || !depths) throw new Error('This Chromium has no canvas')
    this.colours = colours
    this.depths = depths
    for (const context of [colours, depths]) {
      context.lineCap = 'round'
      context.lineJoin = 'round'
    }
  }

  /** Pixels a metre takes at this distance. */
  metre(z: number): number {
    return (this.lens.focal * this.height) / z
  }

  at([x, y, z]: Point): [x: number, y: number] {
    return [
      this.width / 2 + x * this.metre(z),
      this.lens.horizon * this.height + (this.lens.eyeHeight - y) * this.metre(z),
    ]
  }

  /** Half the width one sees at this distance, in metres. */
  halfWidth(z: number): number {
    return this.width / 2 / this.metre(z)
  }

  add(z: number, paint: () => void): void {
    this.things.push({ z, paint })
  }

  paintAll(): void {
    this.things.sort((a, b) => b.z - a.z)
    for (const thing of this.things) thing.paint()
  }

  /** Sky, a wall of distant woods, and the ground, each pixel by itself. */
  paintBackdrop(
    sky: Colour,
    woods: Colour,
    treeTop: (x: number) => number,
    ground: (x: number, z: number) => Colour,
  ): void {
    const colours = this.colours.createImageData(this.width, this.height)
    const depths = this.depths.createImageData(this.width, this.height)
    const horizon = this.lens.horizon * this.height
    for (let row = 0; row < this.height; row++) {
      for (let column = 0; column < this.width; column++) {
        const across = (column - this.width / 2) / this.height
        let z = farthest
        let colour = sky
        const isGround = row > horizon + 6
        if (isGround) {
          z = (this.lens.focal * this.height * this.lens.eyeHeight) / (row - horizon)
          colour = ground((across * z) / this.lens.focal, z)
        } else {
          const ragged = noise(across * 40, row / 14, 3) * 0.06
          if ((horizon - row) / this.height < treeTop(across) + ragged) {
            z = 70
            colour = shaded(woods, 0.45 + 0.95 * noise(across * 45, (row / this.height) * 40, 4))
          }
        }
        const index = (row * this.width + column) * 4
        colours.data.set([colour[0] * 255, colour[1] * 255, colour[2] * 255, 255], index)
        depths.data.set([depthValue(z) * 255, 0, isGround ? 255 : 0, 255], index)
      }
    }
    this.colours.putImageData(colours, 0, 0)
    this.depths.putImageData(depths, 0, 0)
  }

  fill(shape: Path2D, colour: Colour, z: number, sway = 0, ground = 0): void {
    this.colours.fillStyle = css(colour)
    this.colours.fill(shape)
    this.depths.fillStyle = css([depthValue(z), sway, ground])
    this.depths.fill(shape)
  }

  stroke(shape: Path2D, colour: Colour, width: number, z: number, sway = 0): void {
    this.colours.strokeStyle = css(colour)
    this.colours.lineWidth = width
    this.colours.stroke(shape)
    this.depths.strokeStyle = css([depthValue(z), sway, 0])
    this.depths.lineWidth = width
    this.depths.stroke(shape)
  }

  /** A flat mark on the ground, such as a fallen leaf. */
  speck(x: number, z: number, size: number, turn: number, colour: Colour): void {
    const [px, py] = this.at([x, 0, z])
    const wide = size * this.metre(z)
    this.colours.fillStyle = css(colour)
    this.colours.beginPath()
    this.colours.ellipse(px, py, wide, wide * (0.3 + 0.25 * Math.abs(Math.sin(turn))), Math.sin(turn) * 0.5, 0, 7)
    this.colours.fill()
  }

  /** Lets water show what stands behind it, one strip of the surface after the other. */
  mirror(row: number, rows: number, shape: Path2D, tint: Colour, z: number): void {
    const horizon = this.lens.horizon * this.height
    const context = this.colours
    this.fill(shape, tint, z, 0, 0.25)
    context.save()
    context.clip(shape)
    context.globalAlpha = 0.42 + 0.25 * noise(row / 5, 8, 2)
    const ripple = (noise(row / 9, 3, 2) - 0.5) * 16
    context.translate(ripple, 2 * row + rows)
    context.scale(1, -1)
    const source = Math.max(0, 2 * horizon - row - rows)
    context.drawImage(this.land, 0, source, this.width, rows, 0, row, this.width, rows)
    context.restore()
  }

  /** A piece of wood from one point to another: trunk, log, post or pole. */
  wood(from: Point, to: Point, fromRadius: number, toRadius: number, colour: Colour, seed: string, bend = 0): void {
    const random = seeded(seed)
    const z = (from[2] + to[2]) / 2
    const [x0, y0] = this.at(from)
    const [x1, y1] = this.at(to)
    const long = Math.hypot(x1 - x0, y1 - y0)
    const side: [number, number] = [-(y1 - y0) / long, (x1 - x0) / long]
    const wide = [fromRadius * this.metre(from[2]), toRadius * this.metre(to[2])] as const
    const on = (share: number, across: number): [number, number] => {
      const flare = share < 0.12 && fromRadius > 0.1 ? 1 + (0.12 - share) * 3 : 1
      const radius = (wide[0] + (wide[1] - wide[0]) * share) * flare * across
      const off = Math.sin(share * Math.PI * 1.3) * bend * this.metre(z) + radius
      return [x0 + (x1 - x0) * share + side[0] * off, y0 + (y1 - y0) * share + side[1] * off]
    }
    const outline = new Path2D()
    for (let step = 0; step <= 10; step++) outline.lineTo(...on(step / 10, 1))
    for (let step = 10; step >= 0; step--) outline.lineTo(...on(step / 10, -1))
    this.fill(outline, shaded(colour, 0.72), z)
    const thickness = wide[0] + wide[1]
    if (thickness < 3) return
    const streaks = Math.min(2600, Math.round((thickness * long) / 26))
    for (let streak = 0; streak < streaks; streak++) {
      const across = between(random, -0.93, 0.93)
      const start = random()
      const end = Math.min(1, start + between(random, 5, 30) / long)
      const round =
        0.45 + 0.75 * Math.sqrt(1 - across * across) * (0.75 - across * side[0] * 0.35 - across * side[1] * 0.4)
      const line = new Path2D()
      line.moveTo(...on(start, across))
      line.lineTo(...on(end, across + between(random, -0.03, 0.03)))
      this.colours.strokeStyle = css(shaded(colour, round * between(random, 0.62, 1.22)))
      this.colours.lineWidth = Math.max(0.7, Math.min(2.6, thickness * between(random, 0.01, 0.03)))
      this.colours.stroke(line)
    }
    if (this.snow && Math.abs(x1 - x0) > Math.abs(y1 - y0) * 0.5) {
      const drift = new Path2D()
      const up = side[1] > 0 ? -0.85 : 0.85
      for (let step = 0; step <= 14; step++) drift.lineTo(...on(step / 14, up))
      this.stroke(drift, [0.9, 0.93, 0.97], Math.max(1, thickness * 0.28), z)
    }
  }

  /** Bare or leafy branches that part again and again. */
  branches(
    from: Point,
    angle: number,
    length: number,
    radius: number,
    colour: Colour,
    seed: string,
    leaves?: Leaves,
  ): void {
    const random = seeded(seed)
    const z = from[2]
    const unit = this.metre(z)
    const tips: [number, number][] = []
    const byWidth = new Map<number, Path2D>()
    const grow = (x: number, y: number, direction: number, reach: number, width: number, level: number) => {
      const endX = x + Math.cos(direction) * reach
      const endY = y - Math.sin(direction) * reach
      const thick = Math.max(0.6, Math.round(width * unit * 2) / 2)
      const path = byWidth.get(thick) ?? new Path2D()
      byWidth.set(thick, path)
      path.moveTo(x, y)
      path.quadraticCurveTo((x + endX) / 2 + between(random, -0.1, 0.1) * reach, (y + endY) / 2, endX, endY)
      if (level === 0 || reach < 3) {
        tips.push([endX, endY])
        return
      }
      for (let fork = 0; fork < (random() < 0.35 ? 3 : 2); fork++) {
        grow(
          endX,
          endY,
          direction + between(random, -0.75, 0.75),
          reach * between(random, 0.55, 0.85),
          width * 0.62,
          level - 1,
        )
      }
    }
    const [x, y] = this.at(from)
    grow(x, y, angle, length * unit, radius, 5)
    for (const [thick, path] of byWidth) this.stroke(path, colour, thick, z, thick < 2 ? 0.25 : 0)
    if (this.snow) {
      for (const [thick, path] of byWidth) {
        if (thick < 1.5) continue
        const above = new Path2D()
        above.addPath(path, new DOMMatrix().translate(0, -thick * 0.45))
        this.stroke(above, [0.88, 0.91, 0.95], thick * 0.45, z)
      }
    }
    if (leaves) for (const [tipX, tipY] of tips) this.dabs(tipX, tipY, 0.17 * unit, 0.3, leaves, z, random)
  }

  /** A mass of leaves: small marks in five tones, dark ones below and behind, light ones on top. */
  foliage(centre: Point, radius: number, leaves: Leaves, seed: string, density = 1): void {
    const [x, y] = this.at(centre)
    this.dabs(x, y, radius * this.metre(centre[2]), density, leaves, centre[2], seeded(seed))
  }

  private dabs(x: number, y: number, reach: number, density: number, leaves: Leaves, z: number, random: Random): void {
    const base = oneOf(leaves.colours, random)
    const size = Math.max(1.5, leaves.size * this.metre(z))
    const slim = leaves.slim ?? 0.5
    const amount = Math.min(1500, (density * 0.9 * reach * reach) / (size * size * slim))
    const floor = this.at([0, 0.02, z])[1]
    const tones = [0.4, 0.6, 0.82, 1.04, 1.3].map(tone => ({ tone, path: new Path2D() }))
    for (let leaf = 0; leaf < amount; leaf++) {
      const angle = random() * 2 * Math.PI
      const out = Math.sqrt(random())
      const up = Math.sin(angle) * out
      const tone = Math.min(4, Math.max(0, Math.floor(2.3 + up * 1.9 + between(random, -1.5, 1.5))))
      const path = tones[tone]?.path
      const px = x + Math.cos(angle) * out * reach * 1.15
      const py = y - up * reach * 0.8
      const turn = leaves.droop ?? random() * Math.PI
      const long = size * between(random, 0.6, 1.25)
      if (py + long * 0.5 > floor) continue
      const along = [long * Math.cos(turn), long * Math.sin(turn)] as const
      path?.moveTo(px + along[0], py + along[1])
      path?.lineTo(px - along[1] * slim, py + along[0] * slim)
      path?.lineTo(px - along[0], py - along[1])
      path?.lineTo(px + along[1] * slim, py - along[0] * slim)
    }
    for (const { tone, path } of tones) this.fill(path, shaded(base, tone), z, 0.35)
  }

  /** Blades growing from one spot. */
  tuft(x: number, z: number, height: number, blades: number, colour: Colour, random: Random, width = 0.009): void {
    const [px, py] = this.at([x, 0, z])
    const unit = this.metre(z)
    const path = new Path2D()
    const half = Math.max(0.45, width * unit)
    for (let blade = 0; blade < blades; blade++) {
      const foot = px + between(random, -0.09, 0.09) * unit
      const tall = height * unit * between(random, 0.5, 1.15)
      const lean = between(random, -0.55, 0.65) * tall
      path.moveTo(foot, py)
      path.quadraticCurveTo(foot + lean * 0.15 - half, py - tall * 0.65, foot + lean, py - tall)
      path.quadraticCurveTo(foot + lean * 0.15 + half, py - tall * 0.55, foot, py)
    }
    this.fill(path, colour, z, Math.min(1, height * 1.6))
  }
}

export interface Leaves {
  colours: readonly Colour[]
  /** Metres. */
  size: number
  slim?: number
  /** Fixed slant of the leaves; without it they lie in all directions. */
  droop?: number
}
