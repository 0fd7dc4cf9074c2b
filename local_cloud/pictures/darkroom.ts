/*
 * Turns a landscape and placed animals into a finished picture in three WebGL passes. The animal
 * pass draws each figure into the coat and surface textures, the light pass combines these with
 * the landscape into the lit texture, and the lens pass writes that to the canvas. Call
 * setLandscape before develop; the landscape then stays in place for further pictures. The
 * functions after the class repeat the camera's projection on the CPU, to place glowing eyes and
 * to calculate the box around an animal.
 */
import type { Figure, Limb, Point } from './figure'
import type { Lens } from './landscape'
import type { Box } from './manifest'
import { animalPass, lensPass, lightPass, maxLimbs, wholeFrame } from './shaders'

/**
 * A figure standing on the ground in front of the camera. The camera is above the origin, x grows
 * to the right and z is the distance ahead. The projection divides by z, so z has to stay well
 * above 0 for the whole body.
 */
export interface Placed {
  figure: Figure
  x: number
  z: number
  /** The animal's direction in radians: 0 faces right, a quarter turn faces the camera. */
  heading: number
}

export interface Light {
  /**
   * Goes to both the light and the lens pass. Eyes can glow only in modes 2 and 3.
   */
  mode: 0 | 1 | 2 | 3
  sun: Point
  sunColor: Point
  shade: Point
  haze: Point
  hazeDensity: number
  dapple: number
  flash: number
  /**
   * This and the next three settings are used by the lens pass; the ones above belong to the light
   * pass.
   */
  grain: number
  contrast: number
  saturation: number
  balance: Point
}

/**
 * A value for a shader uniform. Its type and length decide which WebGL call run uses.
 */
type Setting = number | readonly number[] | Float32Array

/** Renders a landscape with animals as a photo of a trail camera, with light, haze, flash and grain. Uses WebGL. */
export class Darkroom {
  readonly canvas: OffscreenCanvas
  private readonly gl: WebGL2RenderingContext
  private readonly passes: Record<'animal' | 'light' | 'lens', WebGLProgram>
  /**
   * The keys are also the names of the sampler uniforms, because run looks them up by the same
   * string. Renaming one means renaming it in the shaders too.
   */
  private readonly textures: Record<'land' | 'relief' | 'coat' | 'surface' | 'lit', WebGLTexture>
  private readonly animalFrame: WebGLFramebuffer
  private readonly litFrame: WebGLFramebuffer

  constructor(
    private readonly width: number,
    private readonly height: number,
  ) {
    this.canvas = new OffscreenCanvas(width, height)
    // Keeping the drawing buffer lets callers still read the canvas some time after develop has
    // returned.
    const gl = this.canvas.getContext('webgl2', { antialias: false, preserveDrawingBuffer: true })
    if (!gl) throw new Error('This Chromium has no WebGL 2')
    this.gl = gl
    // Puts the top row of an uploaded canvas at the top of the texture, where v is 1. Shader
    // coordinates therefore grow upward, while inPicture counts down from the top.
    gl.pixelStorei(gl.UNPACK_FLIP_Y_WEBGL, true)
    const corners = gl.createBuffer()
    gl.bindBuffer(gl.ARRAY_BUFFER, corners)
    // The corners of a unit square, ordered for a triangle strip. Every pass draws this one buffer
    // through attribute 0, so it's set up only once.
    gl.bufferData(gl.ARRAY_BUFFER, new Float32Array([0, 0, 1, 0, 0, 1, 1, 1]), gl.STATIC_DRAW)
    gl.enableVertexAttribArray(0)
    gl.vertexAttribPointer(0, 2, gl.FLOAT, false, 0, 0)
    this.passes = { animal: this.program(animalPass), light: this.program(lightPass), lens: this.program(lensPass) }
    this.textures = {
      land: this.texture(),
      relief: this.texture(),
      coat: this.texture(),
      surface: this.texture(),
      lit: this.texture(),
    }
    // The order of the textures sets their attachment numbers: the shader's output 0 goes to coat
    // and output 1 to surface.
    this.animalFrame = this.frame([this.textures.coat, this.textures.surface])
    const depth = gl.createRenderbuffer()
    gl.bindRenderbuffer(gl.RENDERBUFFER, depth)
    gl.renderbufferStorage(gl.RENDERBUFFER, gl.DEPTH_COMPONENT24, width, height)
    // Attaches to whichever framebuffer is bound. That's still animalFrame, because frame leaves
    // its result bound, so this has to come before litFrame is created.
    gl.framebufferRenderbuffer(gl.FRAMEBUFFER, gl.DEPTH_ATTACHMENT, gl.RENDERBUFFER, depth)
    this.litFrame = this.frame([this.textures.lit])
  }

  /**
   * Replaces the contents of both landscape textures. texImage2D also takes over the size of the
   * source, so the canvases needn't match the photo's size.
   */
  setLandscape(land: OffscreenCanvas, relief: OffscreenCanvas): void {
    const gl = this.gl
    for (const [texture, source] of [
      [this.textures.land, land],
      [this.textures.relief, relief],
    ] as const) {
      gl.bindTexture(gl.TEXTURE_2D, texture)
      gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA8, gl.RGBA, gl.UNSIGNED_BYTE, source)
    }
  }

  /**
   * Draws one picture onto the canvas, replacing the previous one. The passes have to run in this
   * order, since each reads textures that the one before has filled. For a video, time changes
   * from frame to frame while the seed stays the same.
   */
  develop(lens: Lens, animals: readonly Placed[], light: Light, seed: number, time = 0): void {
    const gl = this.gl
    const aspect = this.width / this.height
    // The same four numbers go to the animal and the light pass, so that animals and landscape
    // share one perspective.
    const optics = [lens.focal, lens.horizon, lens.eyeHeight, aspect]
    gl.viewport(0, 0, this.width, this.height)
    gl.bindFramebuffer(gl.FRAMEBUFFER, this.animalFrame)
    gl.clearColor(0, 0, 0, 0)
    // Clears color and depth together. Otherwise animals of the previous frame would remain
    // visible, or hide those of this one.
    gl.clear(gl.COLOR_BUFFER_BIT | gl.DEPTH_BUFFER_BIT)
    gl.enable(gl.DEPTH_TEST)
    for (const animal of animals) this.drawAnimal(animal, optics)
    gl.disable(gl.DEPTH_TEST)

    // The light pass reads coat and surface, so it needs another framebuffer: WebGL doesn't allow
    // drawing into a texture that is being read.
    gl.bindFramebuffer(gl.FRAMEBUFFER, this.litFrame)
    // Four numbers for each animal: position, direction and 0.62 of the radius around its figure.
    // Without animals the array is empty, run skips it, and the count of 0 tells the shader so.
    const bodies = new Float32Array(animals.length * 4)
    animals.forEach(({ x, z, heading, figure }, index) => {
      bodies.set([x, z, heading, reachOf(figure).radius * 0.62], index * 4)
    })
    this.run(
      this.passes.light,
      {
        lens: optics,
        sun: light.sun,
        sunColor: light.sunColor,
        shade: light.shade,
        haze: light.haze,
        hazeDensity: light.hazeDensity,
        dapple: light.dapple,
        flash: light.flash,
        seed,
        time,
        bodies,
      },
      { light: light.mode, animals: animals.length },
      ['land', 'relief', 'coat', 'surface'],
    )

    const eyes = light.mode < 2 ? [] : animals.flatMap(animal => glowingEyes(animal, lens, aspect))
    // Null selects the canvas itself as the target.
    gl.bindFramebuffer(gl.FRAMEBUFFER, null)
    this.run(
      this.passes.lens,
      {
        pixel: [1 / this.width, 1 / this.height],
        seed: seed + time * 31,
        grain: light.grain,
        contrast: light.contrast,
        saturation: light.saturation,
        balance: light.balance,
        aspect,
        eyes: new Float32Array(eyes.flat()),
      },
      { light: light.mode, eyeCount: eyes.length },
      ['lit'],
    )
  }

  private drawAnimal({ figure, x, z, heading }: Placed, optics: number[]): void {
    const { limbs } = figure
    // Checked first because the shader's arrays have a fixed length, and further limbs wouldn't
    // fit.
    if (limbs.length > maxLimbs) throw new Error(`An animal has ${limbs.length} limbs, more than ${maxLimbs}`)
    const { middle, radius } = reachOf(figure)
    // The largest blend of the figure widens the ball around every limb, since blending can push
    // the surface out beyond a limb's own radius.
    const blend = Math.max(...limbs.map(limb => limb.blend))
    this.run(
      this.passes.animal,
      {
        fromRadius: new Float32Array(limbs.flatMap(limb => [...limb.from, limb.fromRadius])),
        toRadius: new Float32Array(limbs.flatMap(limb => [...limb.to, limb.toRadius])),
        tint: new Float32Array(limbs.flatMap(limb => [...limb.color, 1])),
        form: new Float32Array(limbs.flatMap(limb => [limb.blend, limb.flat])),
        round: new Float32Array(limbs.flatMap(limb => ballAround(limb, blend))),
        place: [x, 0, z],
        heading,
        lens: optics,
        ball: [...middle, radius],
        shag: figure.clothed ? 0.1 : 0.45,
        spotted: figure.spotted ?? 0,
      },
      { limbs: limbs.length },
      [],
    )
  }

  /**
   * Sets a pass's uniforms and draws it into the framebuffer that the caller has bound. WebGL
   * silently ignores a uniform that the program doesn't have, so a misspelled name causes no
   * error.
   */
  private run(
    program: WebGLProgram,
    settings: Record<string, Setting>,
    counts: Record<string, number>,
    samplers: (keyof Darkroom['textures'])[],
  ): void {
    const gl = this.gl
    // biome-ignore lint/correctness/useHookAtTopLevel: this is WebGL, not a React hook.
    gl.useProgram(program)
    // The order of the checks matters. An empty array is skipped, because WebGL rejects it. The
    // form array holds pairs, so it has to be caught before the other typed arrays, which are all
    // sent as groups of four. Plain arrays are sent by their length.
    for (const [name, value] of Object.entries(settings)) {
      const place = gl.getUniformLocation(program, name)
      if (typeof value === 'number') gl.uniform1f(place, value)
      else if (value.length === 0) continue
      else if (name === 'form') gl.uniform2fv(place, value)
      else if (value instanceof Float32Array) gl.uniform4fv(place, value)
      else if (value.length === 2) gl.uniform2fv(place, value)
      else if (value.length === 3) gl.uniform3fv(place, value)
      else gl.uniform4fv(place, value)
    }
    // Integer uniforms come separately, because uniform1f on an integer uniform is an error and a
    // JavaScript number doesn't show which kind is meant.
    for (const [name, value] of Object.entries(counts)) gl.uniform1i(gl.getUniformLocation(program, name), value)
    samplers.forEach((name, unit) => {
      gl.activeTexture(gl.TEXTURE0 + unit)
      gl.bindTexture(gl.TEXTURE_2D, this.textures[name])
      gl.uniform1i(gl.getUniformLocation(program, name), unit)
    })
    gl.drawArrays(gl.TRIANGLE_STRIP, 0, 4)
    gl.activeTexture(gl.TEXTURE0)
  }

  private program(fragment: string): WebGLProgram {
    const gl = this.gl
    const program = gl.createProgram()
    for (const [kind, source] of [
      [gl.VERTEX_SHADER, wholeFrame],
      [gl.FRAGMENT_SHADER, fragment],
    ] as const) {
      const shader = gl.createShader(kind)
      if (!shader) throw new Error('The graphics context is lost')
      gl.shaderSource(shader, source)
      gl.compileShader(shader)
      if (!gl.getShaderParameter(shader, gl.COMPILE_STATUS))
        throw new Error(gl.getShaderInfoLog(shader) ?? 'bad shader')
      gl.attachShader(program, shader)
    }
    // Takes effect only at linking, so it has to come before linkProgram. It ties the corner input
    // to attribute 0, which the constructor has filled.
    gl.bindAttribLocation(program, 0, 'corner')
    gl.linkProgram(program)
    if (!gl.getProgramParameter(program, gl.LINK_STATUS))
      throw new Error(gl.getProgramInfoLog(program) ?? 'bad program')
    return program
  }

  private texture(): WebGLTexture {
    const gl = this.gl
    const texture = gl.createTexture()
    gl.bindTexture(gl.TEXTURE_2D, texture)
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA8, this.width, this.height, 0, gl.RGBA, gl.UNSIGNED_BYTE, null)
    for (const side of [gl.TEXTURE_WRAP_S, gl.TEXTURE_WRAP_T]) gl.texParameteri(gl.TEXTURE_2D, side, gl.CLAMP_TO_EDGE)
    // The default minifying filter expects mipmaps. There are none here, so without this setting
    // the texture would be incomplete and read as black.
    for (const size of [gl.TEXTURE_MIN_FILTER, gl.TEXTURE_MAG_FILTER]) gl.texParameteri(gl.TEXTURE_2D, size, gl.LINEAR)
    return texture
  }

  /**
   * Creates a framebuffer that draws into the given textures, and leaves it bound, which the
   * constructor relies on.
   */
  private frame(targets: WebGLTexture[]): WebGLFramebuffer {
    const gl = this.gl
    const frame = gl.createFramebuffer()
    gl.bindFramebuffer(gl.FRAMEBUFFER, frame)
    targets.forEach((target, index) => {
      gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0 + index, gl.TEXTURE_2D, target, 0)
    })
    // Without this, only the first attachment would receive any output.
    gl.drawBuffers(targets.map((_, index) => gl.COLOR_ATTACHMENT0 + index))
    return frame
  }
}

/**
 * Measures the box around all limb ends with their radii, and returns the ball through its
 * corners, in the model's own coordinates. A single limb from x 0 to x 1 with radius 0.1 gives the
 * middle (0.5, 0, 0) and the radius √(0.6² + 0.1² + 0.1²), about 0.62.
 */
function reachOf({ limbs }: Figure): { middle: Point; radius: number } {
  const low = [9, 9, 9]
  const high = [-9, -9, -9]
  for (const limb of limbs) {
    for (const [point, radius] of [
      [limb.from, limb.fromRadius],
      [limb.to, limb.toRadius],
    ] as const) {
      point.forEach((value, axis) => {
        low[axis] = Math.min(low[axis] ?? 9, value - radius)
        high[axis] = Math.max(high[axis] ?? -9, value + radius)
      })
    }
  }
  const [x = 0, y = 0, z = 0] = low.map((value, axis) => (value + (high[axis] ?? 0)) / 2)
  return { middle: [x, y, z], radius: Math.hypot(...low.map((value, axis) => ((high[axis] ?? 0) - value) / 2)) }
}

/**
 * Returns the middle and radius of a ball that encloses one limb. Only a flat value below 1
 * enlarges it: a limb 1 m long with radius 0.1, flat 0.8 and margin 0.05 gets 0.5 + 0.125 + 0.05 =
 * 0.675.
 */
function ballAround({ from, to, fromRadius, toRadius, flat }: Limb, margin: number): number[] {
  const middle = from.map((value, axis) => (value + (to[axis] ?? 0)) / 2)
  const half = Math.hypot(...from.map((value, axis) => (value - (to[axis] ?? 0)) / 2))
  return [...middle, half + Math.max(fromRadius, toRadius) / Math.min(1, flat) + margin]
}

/** Converts a point of an animal's model to its position in front of the camera. */
function inWorld([x, y, z]: Point, animal: Placed): Point {
  // At a quarter turn, the model's forward direction becomes negative z, so the animal walks
  // toward the camera.
  const cos = Math.cos(animal.heading)
  const sin = Math.sin(animal.heading)
  return [animal.x + cos * x + sin * z, y, animal.z - sin * x + cos * z]
}

/**
 * Returns the position in the photo of a point in front of the camera, as fractions of the photo's width and height.
 */
function inPicture([x, y, z]: Point, lens: Lens, aspect: number): [x: number, y: number] {
  // With focal 1, horizon 0.4, eye height 1 and aspect 1.5, the ground point (1.5, 0, 5) lands at
  // x 0.7 and y 0.6. Points at eye height land on the horizon at any distance.
  return [0.5 + (lens.focal * x) / z / aspect, lens.horizon + (lens.focal * (lens.eyeHeight - y)) / z]
}

/** The height of the grass in meters. Lower eyes are hidden by it, so they don't glow in the flash. */
const grassHigh = 0.2

/**
 * Returns four numbers for each eye that glows: its position with y counted from the bottom, a
 * size that shrinks with distance down to 0.004, and a strength from 0.35 to 1.
 */
function glowingEyes(animal: Placed, lens: Lens, aspect: number): number[][] {
  return animal.figure.eyes.flatMap(({ at, looks }) => {
    const place = inWorld(at, animal)
    if (place[1] < grassHigh) return []
    // Moving a second point along the gaze and subtracting the eye's position leaves only the
    // rotation, without the animal's place.
    const ahead = inWorld([at[0] + looks[0], at[1] + looks[1], at[2] + looks[2]], animal)
    const gaze = [ahead[0] - place[0], ahead[1] - place[1], ahead[2] - place[2]] as const
    const view = [-place[0], lens.eyeHeight - place[1], -place[2]] as const
    const facing =
      (gaze[0] * view[0] + gaze[1] * view[1] + gaze[2] * view[2]) / (Math.hypot(...gaze) * Math.hypot(...view))
    // Facing is the cosine of the angle between the gaze and the line to the camera. Eyes turned
    // more than about 75 degrees away don't glow.
    if (facing < 0.25) return []
    const [x, y] = inPicture(place, lens, aspect)
    return [[x, 1 - y, Math.max(0.004, (0.019 * lens.focal) / place[2]), Math.min(1, facing * 1.4)]]
  })
}

/** Returns the box around an animal, as fractions of the photo's width and height. */
export function boxOf(animal: Placed, lens: Lens, aspect: number): Box {
  // Starts inside out, so that the first limb sets the edges. An animal wholly outside the photo
  // ends up with a width or height of 0.
  let [left, top, right, bottom] = [1, 1, 0, 0]
  for (const limb of animal.figure.limbs) {
    for (const [point, radius] of [
      [limb.from, limb.fromRadius],
      [limb.to, limb.toRadius],
    ] as const) {
      const place = inWorld(point, animal)
      const [x, y] = inPicture(place, lens, aspect)
      const reach = (radius * lens.focal) / place[2]
      left = Math.min(left, x - reach / aspect)
      right = Math.max(right, x + reach / aspect)
      top = Math.min(top, y - reach)
      bottom = Math.max(bottom, y + reach)
    }
  }
  // Edges are clamped before subtracting, so the box covers only the visible part: from -0.1 to
  // 0.3 gives a width of 0.3, not 0.4.
  const inside = (value: number) => Math.min(1, Math.max(0, value))
  const round = (value: number) => Math.round(value * 1000) / 1000
  return {
    x: round(inside(left)),
    y: round(inside(top)),
    width: round(inside(right) - inside(left)),
    height: round(inside(bottom) - inside(top)),
  }
}
