/*
 * Renders the shots of the album in the browser and returns them as JPEG data URLs, mostly with
 * the boxes of the animals in them. A shot passes through develop, which paints or reuses the
 * landscape, poses the animals and runs the darkroom; print then copies the result to the wanted
 * size, and jpeg or dataAddress encodes it. Renderers are kept between calls, and their canvas is
 * drawn over by the next shot of the same width. A developed picture must therefore be printed
 * before the next one is developed.
 */
import { type Clip, clips, panorama, photos, type Shot } from './album'
import { figureOf, strideLength } from './animals'
import { boxOf, Darkroom, type Placed } from './darkroom'
import { drawInformationBar } from './information_bar'
import type { Landscape } from './landscape'
import { lights, type Mood } from './lights'
import type { Animal, Box, Subject } from './manifest'
import { seeded } from './random'
import { paintSite } from './site_painter'

/**
 * Resolution of the simulated sensor. The photos are enlarged afterwards, as cheap cameras do to reach the advertised
 * size.
 */
const sensor = { width: 1280, height: 720 }
/**
 * The bytes here and below are the limits that jpeg aims for by lowering the quality.
 */
const full = { width: 1920, height: 1080, bytes: 96_000 }
const thumbnail = { width: 480, height: 270, bytes: 15_500 }
const film = { width: 854, height: 480 }
const poster = { bytes: 45_000 }
const part = { width: 640, height: 360, bytes: 29_000 }

interface Renderer {
  darkroom: Darkroom
  /**
   * Site and season of the landscape that the darkroom holds now. It changes together with the
   * landscape.
   */
  key?: string
  landscape?: Landscape
}

/**
 * Renderers by image width. Each keeps its last landscape, because painting it again for the next photo would be slow.
 */
const renderers = new Map<number, Renderer>()

function develop(shot: Shot, size: { width: number; height: number }, mood: Mood, time = 0) {
  const { width, height } = size
  // Looked up by width alone, so sizes passed to develop must not share a width with different
  // heights. The sensor, the film and the panorama have 1280, 854 and 4000.
  const renderer: Renderer = renderers.get(width) ?? { darkroom: new Darkroom(width, height) }
  renderers.set(width, renderer)
  const key = `${shot.site} ${shot.season}`
  if (!renderer.landscape || renderer.key !== key) {
    renderer.key = key
    renderer.landscape = paintSite(shot.site, shot.season, width, height)
    renderer.darkroom.setLandscape(renderer.landscape.land, renderer.landscape.relief)
  }
  const animals = placed(shot, time)
  // Snow reflects so much light that cameras reduce their flash.
  const light = shot.season === 'winter' ? { ...lights[mood], flash: lights[mood].flash * 0.62 } : lights[mood]
  // The seed depends on the name only, so the colorized version of a photo and the frames of a
  // clip get the same value as the first rendering.
  renderer.darkroom.develop(renderer.landscape.lens, animals, light, seeded(shot.name)() * 50, time)
  return { canvas: renderer.darkroom.canvas, lens: renderer.landscape.lens, animals }
}

/**
 * Computes poses and places from the time alone and not from an earlier frame, so frames can be
 * drawn in any order.
 */
function placed(shot: Shot, time: number): (Placed & { animal: Animal })[] {
  return shot.cast.map((actor, index) => {
    const { animal, pace = 0.3, strides = 0, grazing = 0, look = 0 } = actor
    // At 0° an animal walks to the right, and at 90° toward the camera, because the sine is
    // subtracted from z below.
    const heading = (actor.heading * Math.PI) / 180
    // Uses the same strides * time as the pose. Body and legs thus advance together, and the feet
    // don't slide over the ground.
    const distance = strides * time * strideLength(animal, pace)
    const pose = {
      stride: seeded(`${shot.name} ${index}`)() + strides * time,
      pace,
      grazing,
      look: (look * Math.PI) / 180,
    }
    return {
      animal,
      figure: figureOf(animal, pose, shot.season === 'winter' || shot.season === 'autumn'),
      x: actor.x + Math.cos(heading) * distance,
      z: actor.z - Math.sin(heading) * distance,
      heading,
    }
  })
}

interface VisibleAnimal {
  animal: Animal
  box: Box
}

function visibleAnimals({ animals, lens, canvas }: ReturnType<typeof develop>): VisibleAnimal[] {
  return animals.map(placed => ({ animal: placed.animal, box: boxOf(placed, lens, canvas.width / canvas.height) }))
}

/**
 * Groups the animals by kind, in the order in which each kind first appears. Two of one kind and
 * one of another give two subjects, with counts 2 and 1. A group exists only once it has a box,
 * which around relies on.
 */
function subjectsOf(seen: readonly VisibleAnimal[]): Subject[] {
  const boxes = new Map<Animal, Box[]>()
  for (const { animal, box } of seen) boxes.set(animal, [...(boxes.get(animal) ?? []), box])
  return [...boxes].map(([animal, each]) => ({ animal, count: each.length, box: around(each), each }))
}

/** Returns the animals in one part of the panorama, with boxes as fractions of that part. */
function visibleInPart(seen: readonly VisibleAnimal[], index: number, wholeWidth: number): VisibleAnimal[] {
  // Converts fractions of the whole picture into numbers of parts. With 4000 / 640 = 6.25, an x of
  // 0.4 becomes 2.5: the middle of the part with index 2.
  const scale = wholeWidth / part.width
  return seen.flatMap(({ animal, box }) => {
    const left = Math.max(0, box.x * scale - index)
    const right = Math.min(1, (box.x + box.width) * scale - index)
    // An animal across a border appears in both parts, with its box cut at the edge. One that only
    // touches the border has no width there and is left out.
    return right > left ? [{ animal, box: { ...box, x: thousandths(left), width: thousandths(right - left) } }] : []
  })
}

const thousandths = (value: number) => Math.round(value * 1000) / 1000

/**
 * Needs at least one box, as the minimum of nothing would be Infinity. Sizes are rounded after the
 * subtraction, which removes the tiny errors of floating point numbers.
 */
function around(boxes: readonly Box[]): Box {
  const x = Math.min(...boxes.map(box => box.x))
  const y = Math.min(...boxes.map(box => box.y))
  return {
    x,
    y,
    width: thousandths(Math.max(...boxes.map(box => box.x + box.width)) - x),
    height: thousandths(Math.max(...boxes.map(box => box.y + box.height)) - y),
  }
}

/**
 * Always makes a new canvas, so the source is free for the next shot. The information bar is drawn
 * after scaling and stays sharp. A thumbnail made from a finished print already contains the bar,
 * so no shot is passed for it.
 */
function print(source: OffscreenCanvas, size: { width: number; height: number }, shot?: Shot): OffscreenCanvas {
  const canvas = new OffscreenCanvas(size.width, size.height)
  const context = canvas.getContext('2d')
  if (!context) throw new Error('This Chromium has no canvas')
  context.imageSmoothingQuality = 'high'
  context.drawImage(source, 0, 0, size.width, size.height)
  if (shot) drawInformationBar(context, shot)
  return canvas
}

/** Returns the best JPEG that isn't larger than the given number of bytes, as a data URL. */
async function jpeg(canvas: OffscreenCanvas, bytes: number): Promise<string> {
  let low = 0.1
  let high = 0.92
  let best = await canvas.convertToBlob({ type: 'image/jpeg', quality: low })
  // Bisects the quality, assuming that files grow with it. The range of 0.82 is halved six times,
  // to about 0.013. After the first attempt at 0.1, only a picture within the limit replaces the
  // best one.
  while (high - low > 0.015) {
    const quality = (low + high) / 2
    const blob = await canvas.convertToBlob({ type: 'image/jpeg', quality })
    if (blob.size > bytes) {
      high = quality
    } else {
      low = quality
      best = blob
    }
  }
  return dataAddress(best)
}

function dataAddress(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result))
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(blob)
  })
}

/**
 * An index outside the album yields undefined; this stops with a clear message before anything is
 * drawn.
 */
const required = <T>(value: T | undefined): T => {
  if (value === undefined) throw new Error('The album has no such picture')
  return value
}

function frameOf(clip: Clip, time: number) {
  // The light pass holds the wind still below a time of 0.001. The small offset makes plants sway
  // from the first frame of a clip, while photos, developed at time 0, stay still.
  const taken = develop(clip, film, clip.mood, time + 0.01)
  return { taken, picture: print(taken.canvas, film, clip) }
}

/** Runs in the browser: draws the photos and videos of the album one by one, and returns them as JPEG data URLs. */
export const studio = {
  async photo(index: number) {
    const shot = required(photos[index])
    const taken = develop(shot, sensor, shot.mood)
    // Must be printed before the colorized version is developed, because both use the canvas of
    // the same renderer. The landscape is painted only once for them, as site and season are
    // equal.
    const picture = print(taken.canvas, full, shot)
    const subjects = subjectsOf(visibleAnimals(taken))
    const small = print(picture, thumbnail)
    const colorized = shot.colorized ? print(develop(shot, sensor, 'colorized').canvas, full, shot) : undefined
    return {
      subjects,
      picture: await jpeg(picture, full.bytes),
      thumb: await jpeg(small, thumbnail.bytes),
      colorized: colorized && (await jpeg(colorized, full.bytes)),
    }
  },

  async frame(index: number, time: number) {
    const { picture } = frameOf(required(clips[index]), time)
    // Frames have a fixed high quality and no size limit, unlike the pictures that go through
    // jpeg.
    return dataAddress(await picture.convertToBlob({ type: 'image/jpeg', quality: 0.95 }))
  },

  /** Draws a still image of a video, which the app shows until the video plays. */
  async poster(index: number, time: number) {
    const { picture, taken } = frameOf(required(clips[index]), time)
    return {
      subjects: subjectsOf(visibleAnimals(taken)),
      poster: await jpeg(picture, poster.bytes),
      thumb: await jpeg(print(picture, thumbnail), thumbnail.bytes),
    }
  },

  async panoramaParts() {
    // Six parts of 640 make 3840 columns; with the overlap, 4000 are drawn.
    const whole = part.width * 6
    const overlap = 160
    const taken = develop(panorama, { width: whole + overlap, height: part.height }, panorama.mood)
    const round = print(taken.canvas, { width: whole + overlap, height: part.height })
    const context = round.getContext('2d')
    if (!context) throw new Error('This Chromium has no canvas')
    // The panorama is drawn a little wider than 360°. The excess is blended into the beginning, so that both ends
    // match.
    for (let column = 0; column < overlap; column++) {
      // Column 0 is replaced entirely by column 3840, the one that follows the end of the last
      // part, so the seam closes. The excess then fades out: half of it is left at column 80 and
      // almost nothing at 159.
      context.globalAlpha = 1 - column / overlap
      context.drawImage(taken.canvas, whole + column, 0, 1, part.height, column, 0, 1, part.height)
    }
    const seen = visibleAnimals(taken)
    const parts: { picture: string; subjects: Subject[] }[] = []
    for (let index = 0; index < 6; index++) {
      const canvas = new OffscreenCanvas(part.width, part.height)
      // The negative offset moves the wanted part into view, and the canvas cuts off the rest.
      // Part 5 ends at column 3839, so the overlap itself is never shown.
      canvas.getContext('2d')?.drawImage(round, -index * part.width, 0)
      // The boxes are fractions of the developed width including the overlap, so that width is
      // passed here and not the 3840 of the six parts.
      const subjects = subjectsOf(visibleInPart(seen, index, taken.canvas.width))
      parts.push({ picture: await jpeg(canvas, part.bytes), subjects })
    }
    return parts
  },
}

declare global {
  interface Window {
    studio: typeof studio
  }
}
// Makes the functions reachable for scripts that run in the page, which can't see the exports of a
// module without importing it.
window.studio = studio
