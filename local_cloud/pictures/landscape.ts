/*
 * Projects points given in meters onto a photo and paints natural shapes there: wood, branches,
 * leaves, grass and water. In a point, x goes to the right, y up and z away from the camera.
 * `fill` and `stroke` put a shape into both canvases, so that the relief matches the colors.
 * Painters register with `add`, and `paintAll` runs them from far to near, so near things cover
 * distant ones. The backdrop has to be painted before that, because it replaces all pixels. Wood,
 * branches and foliage take a seed, so the same input gives the same shape.
 */
import type { Color, Point } from './figure'
import { between, noise, type Random, seeded } from './random'

/** The perspective of a camera. `focal` and `horizon` are fractions of the photo's height, `eyeHeight` is in meters. */
export interface Lens {
  focal: number
  horizon: number
  eyeHeight: number
}

const farthest = 100

/**
 * The distance for things that lie flat on the ground. It's large, so that they are painted first, under everything
 * that stands.
 */
export const farGround = 99

/**
 * Factors above 1 brighten. Channels may then exceed 1, and CSS clamps them when they are painted.
 */
export function shaded(color: Color, by: number): Color {
  return [color[0] * by, color[1] * by, color[2] * by]
}

export function blended(a: Color, b: Color, share: number): Color {
  return [a[0] + (b[0] - a[0]) * share, a[1] + (b[1] - a[1]) * share, a[2] + (b[2] - a[2]) * share]
}

export function oneOf(colors: readonly Color[], random: Random): Color {
  return colors[Math.floor(random() * colors.length)] ?? [0.5, 0.5, 0.5]
}

const css = ([red, green, blue]: Color) =>
  `rgb(${Math.round(red * 255)} ${Math.round(green * 255)} ${Math.round(blue * 255)})`

/**
 * Logarithmic, so that near things get most of the range: 1 m gives 1, 10 m gives 0.5 and 100 m
 * gives 0. Distances outside 1 to 100 m are clamped first.
 */
const depthValue = (z: number) => 1 - Math.log(Math.min(farthest, Math.max(1, z))) / Math.log(farthest)

/**
 * Paints the landscape of a site into two canvases, distant things first. `land` contains the colors. `relief`
 * contains data to calculate light, fog and flash later. Its red channel is the nearness of a pixel. Green is how
 * much the wind moves the pixel. Blue is 1 for bare ground and 0.25 for water.
 */
export class Landscape {
  readonly land: OffscreenCanvas
  readonly relief: OffscreenCanvas
  private readonly colors: OffscreenCanvasRenderingContext2D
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
    const colors = this.land.getContext('2d', { willReadFrequently: true })
    const depths = this.relief.getContext('2d', { willReadFrequently: true })
    if (!colors || !depths) throw new Error('This Chromium has no canvas')
    this.colors = colors
    this.depths = depths
    for (const context of [colors, depths]) {
      context.lineCap = 'round'
      context.lineJoin = 'round'
    }
  }

  /** Returns the length of a meter at this distance, in pixels. */
  meter(z: number): number {
    return (this.lens.focal * this.height) / z
  }

  /**
   * Canvas rows grow downwards, so a point at eye height lands on the horizon and lower ones below
   * it. Where a meter is 100 pixels long and `eyeHeight` is 1.2, the ground is 120 pixels below
   * the horizon. `z` must be above 0.
   */
  at([x, y, z]: Point): [x: number, y: number] {
    return [
      this.width / 2 + x * this.meter(z),
      this.lens.horizon * this.height + (this.lens.eyeHeight - y) * this.meter(z),
    ]
  }

  /** Returns half of the visible width at this distance, in meters. */
  halfWidth(z: number): number {
    return this.width / 2 / this.meter(z)
  }

  add(z: number, paint: () => void): void {
    this.things.push({ z, paint })
  }

  /**
   * The sort is stable, so things at the same distance are painted in the order they were added.
   * The list isn't emptied, so a second call would paint everything again.
   */
  paintAll(): void {
    this.things.sort((a, b) => b.z - a.z)
    for (const thing of this.things) thing.paint()
  }

  /** Paints the sky, distant woods and the ground, pixel by pixel. */
  paintBackdrop(
    sky: Color,
    woods: Color,
    treeTop: (x: number) => number,
    ground: (x: number, z: number) => Color,
  ): void {
    const colors = this.colors.createImageData(this.width, this.height)
    const depths = this.depths.createImageData(this.width, this.height)
    const horizon = this.lens.horizon * this.height
    for (let row = 0; row < this.height; row++) {
      for (let column = 0; column < this.width; column++) {
        const across = (column - this.width / 2) / this.height
        let z = farthest
        let color = sky
        const isGround = row > horizon + 6
        if (isGround) {
          // The inverse of `at` for points on the ground. If `focal * height` is 1000 and
          // `eyeHeight` is 1.2, a row 100 pixels below the horizon is 12 m away. The margin of 6
          // rows keeps the divisor away from 0.
          z = (this.lens.focal * this.height * this.lens.eyeHeight) / (row - horizon)
          color = ground((across * z) / this.lens.focal, z)
        } else {
          const ragged = noise(across * 40, row / 14, 3) * 0.06
          if ((horizon - row) / this.height < treeTop(across) + ragged) {
            z = 70
            color = shaded(woods, 0.45 + 0.95 * noise(across * 45, (row / this.height) * 40, 4))
          }
        }
        const index = (row * this.width + column) * 4
        colors.data.set([color[0] * 255, color[1] * 255, color[2] * 255, 255], index)
        depths.data.set([depthValue(z) * 255, 0, isGround ? 255 : 0, 255], index)
      }
    }
    this.colors.putImageData(colors, 0, 0)
    this.depths.putImageData(depths, 0, 0)
  }

  /**
   * The relief values travel as a color: nearness in red, `sway` in green and `ground` in blue,
   * each from 0 to 1. With the default `ground` of 0, a shape also erases the ground mark beneath
   * it.
   */
  fill(shape: Path2D, color: Color, z: number, sway = 0, ground = 0): void {
    this.colors.fillStyle = css(color)
    this.colors.fill(shape)
    this.depths.fillStyle = css([depthValue(z), sway, ground])
    this.depths.fill(shape)
  }

  stroke(shape: Path2D, color: Color, width: number, z: number, sway = 0): void {
    this.colors.strokeStyle = css(color)
    this.colors.lineWidth = width
    this.colors.stroke(shape)
    this.depths.strokeStyle = css([depthValue(z), sway, 0])
    this.depths.lineWidth = width
    this.depths.stroke(shape)
  }

  /** Paints a flat spot on the ground, such as a fallen leaf. */
  speck(x: number, z: number, size: number, turn: number, color: Color): void {
    // Leaves the relief untouched, so the spot keeps the depth and the ground mark of what's below
    // it.
    const [px, py] = this.at([x, 0, z])
    const wide = size * this.meter(z)
    this.colors.fillStyle = css(color)
    this.colors.beginPath()
    this.colors.ellipse(px, py, wide, wide * (0.3 + 0.25 * Math.abs(Math.sin(turn))), Math.sin(turn) * 0.5, 0, 7)
    this.colors.fill()
  }

  /** Paints a strip of water that reflects what stands behind it. */
  mirror(row: number, rows: number, shape: Path2D, tint: Color, z: number): void {
    const horizon = this.lens.horizon * this.height
    const context = this.colors
    // The tint comes first, then the reflection is laid over it with an opacity of 0.42 to 0.67.
    // It reads the canvas as painted so far, so things show up in it only if they were painted
    // earlier.
    this.fill(shape, tint, z, 0, 0.25)
    context.save()
    context.clip(shape)
    context.globalAlpha = 0.42 + 0.25 * noise(row / 5, 8, 2)
    const ripple = (noise(row / 9, 3, 2) - 0.5) * 16
    context.translate(ripple, 2 * row + rows)
    context.scale(1, -1)
    // The strip's mirror image across the horizon. With the horizon at 400, a strip from 500 to
    // 504 takes rows 296 to 300, and the flip above puts row 300 at 500. The start can't go above
    // the photo's top edge.
    const source = Math.max(0, 2 * horizon - row - rows)
    context.drawImage(this.land, 0, source, this.width, rows, 0, row, this.width, rows)
    context.restore()
  }

  /** Paints a piece of wood from one point to another: a trunk, log, post or pole. */
  wood(from: Point, to: Point, fromRadius: number, toRadius: number, color: Color, seed: string, bend = 0): void {
    const random = seeded(seed)
    const z = (from[2] + to[2]) / 2
    const [x0, y0] = this.at(from)
    const [x1, y1] = this.at(to)
    const long = Math.hypot(x1 - x0, y1 - y0)
    // A unit vector across the wood. `on` uses it to turn a position along and across the wood
    // into pixels. It's divided by `long`, so the two ends must land on different points.
    const side: [number, number] = [-(y1 - y0) / long, (x1 - x0) / long]
    const wide = [fromRadius * this.meter(from[2]), toRadius * this.meter(to[2])] as const
    const on = (share: number, across: number): [number, number] => {
      // Thick wood widens at its foot, by 36 % at the very start and no longer from 12 % of its
      // length.
      const flare = share < 0.12 && fromRadius > 0.1 ? 1 + (0.12 - share) * 3 : 1
      const radius = (wide[0] + (wide[1] - wide[0]) * share) * flare * across
      const off = Math.sin(share * Math.PI * 1.3) * bend * this.meter(z) + radius
      return [x0 + (x1 - x0) * share + side[0] * off, y0 + (y1 - y0) * share + side[1] * off]
    }
    const outline = new Path2D()
    for (let step = 0; step <= 10; step++) outline.lineTo(...on(step / 10, 1))
    for (let step = 10; step >= 0; step--) outline.lineTo(...on(step / 10, -1))
    this.fill(outline, shaded(color, 0.72), z)
    const thickness = wide[0] + wide[1]
    if (thickness < 3) return
    const streaks = Math.min(2600, Math.round((thickness * long) / 26))
    for (let streak = 0; streak < streaks; streak++) {
      const across = between(random, -0.93, 0.93)
      const start = random()
      const end = Math.min(1, start + between(random, 5, 30) / long)
      // Shades the wood like a cylinder lit from the upper left. On an upright trunk, a streak
      // halfway to the left edge gets 1.05, one halfway to the right edge 0.82.
      const round =
        0.45 + 0.75 * Math.sqrt(1 - across * across) * (0.75 - across * side[0] * 0.35 - across * side[1] * 0.4)
      const line = new Path2D()
      line.moveTo(...on(start, across))
      line.lineTo(...on(end, across + between(random, -0.03, 0.03)))
      this.colors.strokeStyle = css(shaded(color, round * between(random, 0.62, 1.22)))
      this.colors.lineWidth = Math.max(0.7, Math.min(2.6, thickness * between(random, 0.01, 0.03)))
      this.colors.stroke(line)
    }
    // Snow settles only on wood that lies or leans clearly. `up` picks the edge that faces the
    // sky, whichever end comes first.
    if (this.snow && Math.abs(x1 - x0) > Math.abs(y1 - y0) * 0.5) {
      const drift = new Path2D()
      const up = side[1] > 0 ? -0.85 : 0.85
      for (let step = 0; step <= 14; step++) drift.lineTo(...on(step / 14, up))
      this.stroke(drift, [0.9, 0.93, 0.97], Math.max(1, thickness * 0.28), z)
    }
  }

  /** Paints branches that fork repeatedly, with or without leaves. */
  branches(
    from: Point,
    angle: number,
    length: number,
    radius: number,
    color: Color,
    seed: string,
    leaves?: Leaves,
  ): void {
    const random = seeded(seed)
    const z = from[2]
    const unit = this.meter(z)
    const tips: [number, number][] = []
    // Collects the segments by width, rounded to half pixels, so that each width needs a single
    // stroke. A width of 1.4 pixels goes to 1.5.
    const byWidth = new Map<number, Path2D>()
    // Directions are in radians, counterclockwise from the right. The recursion ends at level 0 or
    // when a branch is shorter than 3 pixels, so distant trees fork less often.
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
      // The limit is drawn anew before each pass, so two forks are certain and a third follows in
      // 35 % of cases.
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
    for (const [thick, path] of byWidth) this.stroke(path, color, thick, z, thick < 2 ? 0.25 : 0)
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

  /** Paints a cluster of leaves in five tones, dark ones at the bottom, light ones at the top. */
  foliage(center: Point, radius: number, leaves: Leaves, seed: string, density = 1): void {
    const [x, y] = this.at(center)
    this.dabs(x, y, radius * this.meter(center[2]), density, leaves, center[2], seeded(seed))
  }

  private dabs(x: number, y: number, reach: number, density: number, leaves: Leaves, z: number, random: Random): void {
    const base = oneOf(leaves.colors, random)
    const size = Math.max(1.5, leaves.size * this.meter(z))
    const slim = leaves.slim ?? 0.5
    // Enough leaves to cover the area at this density, up to 1500. A reach of 40 pixels, leaves of
    // 5 pixels, a `slim` of 0.5 and a density of 1 give about 115.
    const amount = Math.min(1500, (density * 0.9 * reach * reach) / (size * size * slim))
    const floor = this.at([0, 0.02, z])[1]
    const tones = [0.4, 0.6, 0.82, 1.04, 1.3].map(tone => ({ tone, path: new Path2D() }))
    for (let leaf = 0; leaf < amount; leaf++) {
      const angle = random() * 2 * Math.PI
      // The square root spreads the leaves evenly over the disc instead of crowding them at the
      // center.
      const out = Math.sqrt(random())
      const up = Math.sin(angle) * out
      // At the very top, where `up` is 1, the tone is 2 to 4. At the very bottom it's 0 or 1.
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

  tuft(x: number, z: number, height: number, blades: number, color: Color, random: Random, width = 0.009): void {
    const [px, py] = this.at([x, 0, z])
    const unit = this.meter(z)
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
    // Taller grass moves more: 0.24 m gives a sway of 0.38, and from 0.625 m on it's 1.
    this.fill(path, color, z, Math.min(1, height * 1.6))
  }
}

export interface Leaves {
  colors: readonly Color[]
  /** The length of a leaf in meters. */
  size: number
  /**
   * The width of a leaf relative to its length, 0.5 if undefined.
   */
  slim?: number
  /** The direction in which all leaves hang. If it's undefined, they point in all directions. */
  droop?: number
}
