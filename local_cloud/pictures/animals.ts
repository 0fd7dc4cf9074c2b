/*
 * Builds the 3D figure of an animal in a given pose, as limbs in meters. The caller enters at
 * figureOf, which picks coat, size and season. It hands four-legged animals to quadruped, while
 * turkey and person place their own limbs in code. Both of those collect limbs through a local add
 * function, so the order of calls is the order in the limbs array. The leg lengths and
 * strideLength at the end turn the same walking cycle into a distance on the ground, so they have
 * to stay in step with the figures.
 */
import {
  type AddLimb,
  black,
  bothSides,
  type Color,
  type Figure,
  type Limb,
  mix,
  type Point,
  type Pose,
  quadruped,
} from './figure'
import type { Animal } from './manifest'
import { bear, coyote, deer, fox, hog, raccoon } from './quadrupeds'

/** Creates a turkey, which either struts with its tail spread or walks with the tail folded. */
function turkey(tom: boolean, pose: Pose): Figure {
  const limbs: Limb[] = []
  // Coordinates below are for a bird of size 1, and add multiplies points and radii by this
  // factor. The blend is passed on unscaled, unlike in quadruped.
  const size = tom ? 1.05 : 0.85
  const add: AddLimb = (from, fromRadius, to, toRadius, color, blend = 0.02, flat = 1) => {
    const grown = (point: Point): Point => [point[0] * size, point[1] * size, point[2] * size]
    limbs.push({
      from: grown(from),
      to: grown(to),
      fromRadius: fromRadius * size,
      toRadius: toRadius * size,
      color,
      blend,
      flat,
    })
  }
  const feathers: Color = tom ? [0.17, 0.12, 0.08] : [0.3, 0.22, 0.15]
  const sheen: Color = tom ? [0.3, 0.2, 0.1] : [0.4, 0.3, 0.2]
  const skin: Color = tom ? [0.66, 0.2, 0.18] : [0.45, 0.4, 0.42]
  add([0.12, 0.5, 0], 0.155, [-0.12, 0.5, 0], 0.15, feathers, 0.05, 1.15)
  add([-0.08, 0.52, 0], 0.15, [-0.3, 0.46, 0], 0.08, feathers, 0.05, 1.1)
  // bothSides mirrors the limb by negating z, so only the side with positive z is written out.
  bothSides(add)([0.08, 0.53, 0.11], 0.075, [-0.25, 0.45, 0.09], 0.045, sheen, 0.015, 1)
  const peck = pose.grazing
  // Grazing slides head and throat between a raised and a lowered position: at 0.5 the head is at
  // x 0.4 and y 0.555, before scaling.
  const head: Point = [mix(0.34, 0.46, peck), mix(0.97, 0.14, peck), 0]
  const throat: Point = [mix(0.31, 0.4, peck), mix(0.74, 0.34, peck), 0]
  add([0.2, 0.56, 0], 0.085, throat, 0.034, feathers, 0.04)
  add(throat, 0.032, head, 0.026, skin, 0.015)
  add(head, 0.037, [head[0] + 0.03, head[1], 0], 0.03, tom ? [0.55, 0.6, 0.72] : skin, 0.008)
  add(
    [head[0] + 0.05, head[1] - 0.005, 0],
    0.014,
    [head[0] + 0.095, head[1] - 0.025, 0],
    0.005,
    [0.6, 0.52, 0.4],
    0.004,
  )
  if (tom) add([0.26, 0.46, 0], 0.014, [0.29, 0.28, 0], 0.01, black, 0.006)
  for (const side of [1, -1]) {
    // The second leg runs half a stride behind, so the feet always mirror each other: at stride 0
    // and pace 1 one foot is 0.1 ahead and the other 0.1 behind. At pace 0 both stand under the
    // body.
    const swing = Math.cos((pose.stride + (side > 0 ? 0 : 0.5)) * 2 * Math.PI) * 0.1 * pose.pace
    add([0.02, 0.4, 0.07 * side], 0.07, [0.03 + swing * 0.3, 0.25, 0.07 * side], 0.03, feathers, 0.02)
    add([0.03 + swing * 0.3, 0.25, 0.07 * side], 0.017, [swing, 0.03, 0.07 * side], 0.014, [0.55, 0.38, 0.32], 0.006)
    add([swing - 0.03, 0.015, 0.07 * side], 0.011, [swing + 0.09, 0.012, 0.07 * side], 0.009, [0.5, 0.36, 0.3], 0.006)
  }
  if (tom && pose.grazing < 0.3) {
    // Fifteen feathers fan out from -1.45 to 1.45 radians, about 83 degrees to each side of
    // upright. Each takes two limbs, so this loop alone adds 30 of a strutting tom's 45. Further
    // feathers count toward maxLimbs, above which drawAnimal throws.
    for (let feather = -7; feather <= 7; feather++) {
      const angle = (feather / 7) * 1.45
      const tip = (length: number): Point => [
        -0.3 - length * 0.12,
        0.5 + Math.cos(angle) * length,
        Math.sin(angle) * length,
      ]
      add(tip(0.08), 0.03, tip(0.36), 0.042, feathers, 0.006)
      add(tip(0.36), 0.042, tip(0.4), 0.04, [0.6, 0.42, 0.24], 0.004)
    }
  } else {
    add([-0.32, 0.47, 0], 0.06, [-0.62, 0.36, 0], 0.045, sheen, 0.02, 0.7)
  }
  // The eye doesn't go through add, so its position is scaled here by hand. Without that, it would
  // drift off the head.
  return { limbs, eyes: [{ at: [(head[0] + 0.02) * size, head[1] * size, 0], looks: [0.2, 0, 1] }] }
}

/** Creates a person in a blaze-orange vest and cap, with a backpack and, in the hunting season, a rifle. */
function person(pose: Pose, hunting: boolean): Figure {
  const limbs: Limb[] = []
  const add: AddLimb = (from, fromRadius, to, toRadius, color, blend = 0.03, flat = 1) => {
    limbs.push({ from, to, fromRadius, toRadius, color, blend, flat })
  }
  const orange: Color = [0.95, 0.38, 0.08]
  const jacket: Color = [0.27, 0.27, 0.19]
  const trousers: Color = [0.25, 0.22, 0.17]
  const skin: Color = [0.74, 0.55, 0.44]
  for (const side of [1, -1]) {
    // Here swing is an angle in radians, at most 0.4 at full pace. At 0.4 the knee is at x 0.20
    // and the foot at 0.28. The foot rises only while swing is negative, by up to 0.048 m.
    const swing = Math.cos((pose.stride + (side > 0 ? 0 : 0.5)) * 2 * Math.PI) * 0.4 * pose.pace
    const knee: Point = [Math.sin(swing) * 0.42 + 0.04 * pose.pace, 0.5, 0.1 * side]
    const foot: Point = [Math.sin(swing) * 0.86 - 0.05 * pose.pace, 0.09 + Math.max(0, -swing) * 0.12, 0.1 * side]
    add([0, 0.92, 0.09 * side], 0.115, knee, 0.075, trousers, 0.03)
    add(knee, 0.075, foot, 0.058, trousers, 0.02)
    add(
      [foot[0] - 0.02, foot[1] - 0.035, foot[2]],
      0.055,
      [foot[0] + 0.15, foot[1] - 0.045, foot[2]],
      0.042,
      black,
      0.015,
    )
    // Swing is subtracted for the arms, so each arm goes back while the leg on its side goes
    // forward.
    const elbow: Point = [-0.04 - swing * 0.3, 1.14, 0.27 * side]
    const hand: Point = [0.13 - swing * 0.5, 0.93, 0.26 * side]
    add([0, 1.43, 0.19 * side], 0.075, elbow, 0.058, jacket, 0.02)
    add(elbow, 0.057, hand, 0.043, jacket, 0.015)
    add(hand, 0.042, [hand[0] + 0.04, hand[1] - 0.06, hand[2]], 0.035, skin, 0.008)
  }
  add([0, 0.98, 0], 0.15, [0, 1.14, 0], 0.145, jacket, 0.03, 0.85)
  // A flat value below 1 makes a limb wider from side to side: 0.165 / 0.78 gives about 0.21 m
  // here.
  add([0, 1.12, 0], 0.165, [0.01, 1.38, 0], 0.165, orange, 0.03, 0.78)
  add([-0.2, 1.1, 0], 0.12, [-0.2, 1.38, 0], 0.11, [0.2, 0.21, 0.15], 0.01, 0.8)
  add([0.01, 1.5, 0], 0.06, [0.03, 1.6, 0], 0.055, skin, 0.02)
  const head = 0.02
  add([head + 0.01, 1.64, 0], 0.08, [head + 0.015, 1.73, 0], 0.095, skin, 0.02, 1.15)
  add([head + 0.055, 1.6, 0], 0.052, [head + 0.05, 1.635, 0], 0.062, [0.26, 0.17, 0.11], 0.015)
  add([head + 0.1, 1.7, 0], 0.012, [head + 0.118, 1.675, 0], 0.016, skin, 0.008)
  bothSides(add)([head + 0.086, 1.712, 0.035], 0.014, [head + 0.088, 1.71, 0.037], 0.014, black, 0.004)
  add([head, 1.76, 0], 0.1, [head, 1.79, 0], 0.088, orange, 0.005, 1.1)
  add([head + 0.08, 1.762, 0], 0.05, [head + 0.17, 1.745, 0], 0.035, orange, 0.01, 0.6)
  // The vest stands open over the jacket.
  add([0.155, 1.42, 0], 0.03, [0.165, 1.12, 0], 0.035, jacket, 0.004)
  if (hunting) {
    add([0.12, 1.46, 0.12], 0.022, [0.175, 1.12, 0.14], 0.02, [0.16, 0.11, 0.07], 0.004)
    add([-0.08, 0.92, 0.3], 0.035, [-0.1, 1.22, 0.25], 0.024, [0.3, 0.18, 0.1], 0.006)
    add([-0.1, 1.2, 0.25], 0.016, [-0.13, 1.86, 0.2], 0.012, black, 0.006)
  }
  return { limbs, eyes: [], clothed: true }
}

const summerCoat: Color = [0.52, 0.385, 0.27]
const winterCoat: Color = [0.43, 0.355, 0.28]

/**
 * The switch has no default, so under strict null checks a new animal without a case fails to
 * compile. In the cold season the deer change coat, the buck's neck gets thicker, the fawn loses
 * its spots and the person carries a rifle. The fawn's spotted value repeats its height of 0.6, so
 * change both together.
 */
export function figureOf(animal: Animal, pose: Pose, coldSeason: boolean): Figure {
  const coat = coldSeason ? winterCoat : summerCoat
  switch (animal) {
    case 'whiteTailBuck':
      return quadruped(deer({ coat, height: 1, neck: coldSeason ? 0.098 : 0.08, antlers: 1 }), pose)
    case 'whiteTailDoe':
      return quadruped(deer({ coat, height: 0.88, neck: 0.07 }), pose)
    case 'deer':
      return {
        ...quadruped(deer({ coat, height: 0.6, neck: 0.068, young: true }), pose),
        spotted: coldSeason ? 0 : 0.6,
      }
    case 'fox':
      return quadruped(fox, pose)
    case 'coyote':
      return quadruped(coyote, pose)
    case 'raccoon':
      return quadruped(raccoon, pose)
    case 'hog':
      return quadruped(hog, pose)
    case 'bearBlack':
      return quadruped(bear, pose)
    case 'turkeyTom':
      return turkey(true, pose)
    case 'turkeyHen':
      return turkey(false, pose)
    case 'human':
      return person(pose, coldSeason)
  }
}

/**
 * Leg lengths in meters. Those of the deer follow the heights in figureOf: 0.76 for height 1, and
 * 0.76 * 0.88, about 0.67, for the doe. A quadruped's leg swings 0.36 * pace radians to each side,
 * so a foot covers twice the sine times the leg length in half a stride, and four times in a whole
 * one. A buck at pace 1 moves about 1.07 m.
 */
const legLength: Record<Animal, number> = {
  whiteTailBuck: 0.76,
  whiteTailDoe: 0.67,
  deer: 0.46,
  fox: 0.37,
  coyote: 0.44,
  raccoon: 0.22,
  hog: 0.48,
  bearBlack: 0.56,
  turkeyTom: 0.4,
  turkeyHen: 0.33,
  human: 0.9,
}

/** Returns how many meters an animal moves with each stride, so that its feet don't slide. */
export const strideLength = (animal: Animal, pace: number) => 4 * Math.sin(0.36 * pace) * legLength[animal]
