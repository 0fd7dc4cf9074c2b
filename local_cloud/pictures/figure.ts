/**
 * A point of a 3D model, in meters: x points forward, y up, z to the side. Animals consist of limbs: rounded, tapering
 * rods that blend into each other. So one model is enough for all views and poses, and can be lit realistically.
 */
export type Point = readonly [x: number, y: number, z: number]
export type Color = readonly [red: number, green: number, blue: number]

export interface Limb {
  from: Point
  to: Point
  fromRadius: number
  toRadius: number
  color: Color
  /** How smoothly the limb blends into the others. */
  blend: number
  /** How much thinner the limb is from side to side than from top to bottom. */
  flat: number
}

interface Eye {
  at: Point
  looks: Point
}

export interface Figure {
  limbs: Limb[]
  eyes: Eye[]
  /**
   * For fawns with white spots: the height of the fawn, from which the size of the spots is calculated. Undefined or
   * 0 if the animal has no spots.
   */
  spotted?: number
  /** Whether the figure wears clothes, so that it's drawn without fur. */
  clothed?: boolean
}

export interface Pose {
  /** Position in the walking cycle. A whole number is a complete stride. */
  stride: number
  /** The length of the strides: 0 stands still, 1 takes long strides. */
  pace: number
  /** How far the head is lowered to graze: 0 is up, 1 is on the ground. */
  grazing: number
  /** Turn of the head to the side, in radians. */
  look: number
}

type Joint = readonly [x: number, y: number, radius: number]

export interface Build {
  /** The animal's height at the shoulder, in meters. */
  height: number
  coat: Color
  legs: Color
  torso: readonly (readonly [from: Joint, to: Joint, flat: number, color?: Color])[]
  foreleg: readonly Joint[]
  hindleg: readonly Joint[]
  /** Distance of each leg from the middle of the body, to the side. */
  stance: number
  neckFrom: Joint
  headUp: Joint
  headDown: Joint
  /** How far the muzzle points down, while the head is up and while it's lowered. */
  tilt: readonly [up: number, down: number]
  head: (add: AddLimb, eye: (at: Point) => void) => void
  tail: (add: AddLimb) => void
}

export type AddLimb = (
  from: Point,
  fromRadius: number,
  to: Point,
  toRadius: number,
  color: Color,
  blend?: number,
  flat?: number,
) => void

export const mix = (a: number, b: number, share: number) => a + (b - a) * share
export const black: Color = [0.07, 0.06, 0.06]
export const white: Color = [0.86, 0.83, 0.77]

export function bothSides(add: AddLimb): AddLimb {
  return (from, fromRadius, to, toRadius, color, blend, flat) => {
    add(from, fromRadius, to, toRadius, color, blend, flat)
    add([from[0], from[1], -from[2]], fromRadius, [to[0], to[1], -to[2]], toRadius, color, blend, flat)
  }
}

function turn(point: Joint, around: Joint, angle: number): Joint {
  const x = point[0] - around[0]
  const y = point[1] - around[1]
  return [
    around[0] + x * Math.cos(angle) - y * Math.sin(angle),
    around[1] + x * Math.sin(angle) + y * Math.cos(angle),
    point[2],
  ]
}

/** Swings a leg from its top joint and folds it at the knee while the foot travels forward. */
function stepped(leg: readonly Joint[], phase: number, pace: number, folds: number): Joint[] {
  const [top, , knee] = leg
  if (!top || !knee) return [...leg]
  const swing = Math.cos(phase * 2 * Math.PI) * 0.36 * pace
  const fold = Math.max(0, -Math.sin(phase * 2 * Math.PI)) * 0.8 * pace * folds
  return leg.map((joint, index) => {
    const folded = index > 2 ? turn(joint, knee, -fold) : joint
    return index === 0 ? joint : turn(folded, top, swing * (index === 1 ? 0.7 : 1))
  })
}

export function quadruped(build: Build, pose: Pose): Figure {
  const limbs: Limb[] = []
  const eyes: Eye[] = []
  const scale = build.height
  const scaled = (point: Point): Point => [point[0] * scale, point[1] * scale, point[2] * scale]
  const add: AddLimb = (from, fromRadius, to, toRadius, color, blend = 0.03, flat = 1) => {
    limbs.push({
      from: scaled(from),
      to: scaled(to),
      fromRadius: fromRadius * scale,
      toRadius: toRadius * scale,
      color,
      blend: blend * scale,
      flat,
    })
  }
  for (const [from, to, flat, color] of build.torso) {
    add([from[0], from[1], 0], from[2], [to[0], to[1], 0], to[2], color ?? build.coat, 0.07, flat)
  }
  // A walking animal sets down each foot a quarter of a stride after the previous one: hind, fore, other hind, other
  // fore.
  const legs = [
    [build.hindleg, 0, 1, 1],
    [build.foreleg, 0.25, 1, 1],
    [build.hindleg, 0.5, -1, 1],
    [build.foreleg, 0.75, -1, 1],
  ] as const
  for (const [leg, offset, side, folds] of legs) {
    const joints = stepped(leg, pose.stride + offset, pose.pace, folds)
    joints.forEach((joint, index) => {
      const next = joints[index + 1]
      if (!next) return
      const hoof = index === joints.length - 2
      const z = side * build.stance * (index === 0 ? 0.8 : 1)
      add(
        [joint[0], joint[1], z],
        joint[2],
        [next[0], next[1], side * build.stance],
        next[2],
        hoof ? black : index === 0 ? build.coat : build.legs,
        index === 0 ? 0.05 : 0.015,
      )
    })
  }

  const [neckX, neckY, neckRadius] = build.neckFrom
  const headX = mix(build.headUp[0], build.headDown[0], pose.grazing)
  const headY = mix(build.headUp[1], build.headDown[1], pose.grazing)
  const tilt = -mix(build.tilt[0], build.tilt[1], pose.grazing)
  const sideways = Math.sin(pose.look) * 0.06
  add([neckX, neckY, 0], neckRadius, [headX, headY, sideways], build.headUp[2], build.coat, 0.07, 1.15)

  const inHead = ([x, y, z]: Point): Point => {
    const forward = x * Math.cos(tilt) - y * Math.sin(tilt)
    const up = x * Math.sin(tilt) + y * Math.cos(tilt)
    return [
      headX + forward * Math.cos(pose.look) - z * Math.sin(pose.look),
      headY + up,
      sideways + forward * Math.sin(pose.look) + z * Math.cos(pose.look),
    ]
  }
  const addToHead: AddLimb = (from, fromRadius, to, toRadius, color, blend = 0.012, flat = 1) =>
    add(inHead(from), fromRadius, inHead(to), toRadius, color, blend, flat)
  build.head(addToHead, at => {
    for (const side of [1, -1]) {
      const place = inHead([at[0], at[1], at[2] * side])
      const ahead = inHead([at[0] + 0.75, at[1], at[2] * side + 0.65 * side])
      eyes.push({ at: scaled(place), looks: [ahead[0] - place[0], ahead[1] - place[1], ahead[2] - place[2]] })
    }
  })
  build.tail(add)
  return { limbs, eyes }
}
