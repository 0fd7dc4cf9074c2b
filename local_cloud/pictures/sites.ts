/*
 * Describes the eight camera sites as data that the site painter turns into landscapes. Numbers
 * set the lens, the woods and how much grows; functions of x (sideways) and z (away from the
 * camera), in meters, tell where the ground is bare or under water. The extras of a plan add the
 * landmarks through the scene, with random streams named after the site, so changing them doesn't
 * move the other plants. Several extras repeat positions from the bare or water function of the
 * same plan, and the two must be changed together.
 */
import type { Color } from './figure'
import { farGround, type Landscape, type Leaves, type Lens, oneOf, shaded } from './landscape'
import type { Season, Site } from './manifest'
import { needles, type Palette } from './palettes'
import { between, noise, seeded } from './random'
import { bigTree, feeder, fence, foot, rock } from './scenery'

export interface Plan {
  lens: Lens
  /** The distance from the camera at which the woods begin, in meters. */
  woodsFrom: number
  /**
   * Like the other plant counts, a number of attempts for a photo of normal width. Trees, conifers
   * and shrubs that land in water, on bare ground or in the open view are left out, so fewer may
   * stand there.
   */
  trees: number
  conifers: number
  shrubs: number
  /** Height of the far tree tops above the horizon, as a share of the picture's height. */
  skyline: number
  /**
   * In meters. The painter varies it by patches, from 0.45 times this height upward.
   */
  grassHeight: number
  /**
   * Attempted tufts; snow leaves 16 % of them.
   */
  grass: number
  /**
   * Attempted leaves. Above 3000, the painter also colors the ground as soil instead of meadow.
   */
  litter: number
  /** Returns how bare the ground is, from 0 to 1. */
  bare?: (x: number, z: number) => number
  /** Returns the left and right edge of the water at a distance from the camera. */
  water?: (z: number) => [left: number, right: number]
  /** Adds what makes the site recognizable: its large tree, feeder, fence or stones. */
  extras: (scene: Landscape, palette: Palette, season: Season) => void
}

/**
 * The horizon is a share of the picture's height, counted from the top, and the eye height is in
 * meters. The focal length is measured in picture heights: 1.78 shows about 53° across a 16:9
 * photo.
 */
const lens = (horizon: number, eyeHeight = 1.1, focal = 1.78): Lens => ({ focal, horizon, eyeHeight })
/**
 * Makes a worn strip along a middle line, with edges frayed by noise. With a half width of 0.95
 * and a noise of 0.5, the ground is fully bare up to 0.6 m from the middle, half bare at 0.775 m
 * and covered from 0.95 m on.
 */
const track = (middle: (z: number) => number, half: number) => (x: number, z: number) =>
  Math.max(0, Math.min(1, (half - Math.abs(x - middle(z)) + (noise(x * 2, z, 2) - 0.5) * 0.5) / 0.35))

/**
 * The Record type demands a plan for each Site, so a new site doesn't compile until it is
 * described here.
 */
export const plans: Record<Site, Plan> = {
  creek: {
    lens: lens(0.36, 1.3),
    woodsFrom: 11,
    trees: 54,
    conifers: 0,
    shrubs: 16,
    skyline: 0.5,
    grassHeight: 0.16,
    grass: 4200,
    litter: 4200,
    // The right edge runs away to the side much faster than the left one, which makes a diagonal
    // stream. At 4 m it is still left of the left edge, so there is no water; at 8 m the water
    // reaches from about -8.5 to 4.
    water: z => [-13 + z * 0.55 + Math.sin(z * 0.8) * 0.5, 4 + (z - 8) * 4.5],
    extras: (scene, palette, season) => {
      // Changes a copy of the palette, because the original is also used for other sites in the
      // same season.
      bigTree(scene, 2.7, 5.6, 0.3, 'creek sycamore', { ...palette, leafiness: 0 }, [0.56, 0.53, 0.46], 0.35)
      const random = seeded('creek stones')
      for (let stone = 0; stone < 60; stone++) {
        const x = between(random, -6, 7)
        // Two of three stones follow the near bank: the right edge of the water, solved for z, is
        // about 7.11 + 0.22 × x. The remaining 20 form a second line farther out in the stream.
        const z =
          stone % 3 ? 7.35 + x * 0.22 + between(random, -0.25, 0.35) : 10.1 + x * 0.28 + between(random, -0.2, 0.5)
        rock(scene, x, z, between(random, 0.05, 0.24) ** 1.1, `creek ${stone}`, season)
      }
    },
  },
  ridge: {
    lens: lens(0.38, 0.95),
    woodsFrom: 8,
    trees: 44,
    conifers: 0,
    shrubs: 9,
    skyline: 0.34,
    grassHeight: 0.14,
    grass: 700,
    litter: 17000,
    extras: (scene, palette) => {
      bigTree(scene, -2.25, 5.2, 0.36, 'ridge oak', palette, [0.38, 0.34, 0.29], -0.1)
      // The log lies at a slant from 8.8 to 8.3 m but can be filed under one distance only, so it
      // gets one in between.
      scene.add(8.6, () => scene.wood([0.9, 0.2, 8.8], [4.9, 0.28, 8.3], 0.2, 0.15, [0.4, 0.34, 0.27], 'ridge log'))
    },
  },
  feeder: {
    lens: lens(0.42, 1.2),
    woodsFrom: 24,
    trees: 46,
    conifers: 5,
    shrubs: 24,
    skyline: 0.13,
    grassHeight: 0.2,
    grass: 11000,
    litter: 400,
    // Ground worn around the feeder, whose place is repeated in the extras below. It is fully bare
    // up to 0.6 m and ends at 1.6 m sideways; the factor 0.8 stretches it to 2 m along z.
    bare: (x, z) => Math.max(0, Math.min(1, 1.6 - Math.hypot(x - 1.9, (z - 8.6) * 0.8))),
    extras: scene => feeder(scene, 1.9, 8.6),
  },
  plot: {
    lens: lens(0.4, 1.2),
    woodsFrom: 21,
    trees: 40,
    conifers: 14,
    shrubs: 26,
    skyline: 0.17,
    grassHeight: 0.11,
    grass: 15000,
    litter: 200,
    extras: (scene, palette, season) => {
      bigTree(scene, -4.6, 9.5, 0.24, 'plot cherry', palette, [0.33, 0.28, 0.25], 0.1)
      if (season === 'winter') return
      const random = seeded('plot flowers')
      for (let flower = 0; flower < 260; flower++) {
        // Spreads the flowers evenly over the photo, as the painter does with grass, from about
        // 3.1 to 15.6 m.
        const z = 1.4 / (0.09 + random() * 0.36)
        const x = between(random, -1, 1) * scene.halfWidth(z)
        const dot = new Path2D()
        const [px, py] = scene.at([x, between(random, 0.08, 0.16), z])
        // The end angle of 7 exceeds a full turn of 6.28, which closes the ellipse.
        dot.ellipse(px, py, 0.011 * scene.meter(z), 0.009 * scene.meter(z), 0, 0, 7)
        scene.add(z - 0.05, () => scene.fill(dot, [0.83, 0.82, 0.74], z, 0.2))
      }
    },
  },
  trail: {
    lens: lens(0.4, 0.9),
    woodsFrom: 7,
    trees: 40,
    conifers: 9,
    shrubs: 16,
    skyline: 0.28,
    grassHeight: 0.15,
    grass: 2600,
    litter: 7000,
    bare: track(z => Math.sin(z * 0.16) * 1.5 - 0.5, 0.95),
    extras: (scene, palette, season) => {
      bigTree(scene, 2.35, 5.3, 0.2, 'trail birch', palette, [0.78, 0.76, 0.71], 0.12)
      bigTree(scene, 2.95, 6.1, 0.13, 'trail second birch', palette, [0.74, 0.72, 0.67], -0.15)
      if (season !== 'winter') return
      for (let step = 0; step < 40; step++) {
        const z = 3.4 + step * 0.42
        // The footprints follow the same middle line as the bare track above, 0.13 m to either
        // side in turn. Change both formulas together.
        const x = Math.sin(z * 0.16) * 1.5 - 0.5 + (step % 2 ? 0.13 : -0.13)
        scene.add(farGround, () => scene.speck(x, z, 0.06, 0.4, [0.6, 0.66, 0.76]))
      }
    },
  },
  pines: {
    lens: lens(0.39, 0.85),
    woodsFrom: 13,
    trees: 3,
    conifers: 26,
    shrubs: 7,
    skyline: 0.3,
    grassHeight: 0.17,
    grass: 1700,
    litter: 9000,
    extras: (scene, palette) => {
      const trunk: Color = [0.45, 0.31, 0.23]
      bigTree(scene, -2.9, 6.4, 0.2, 'first pine', { ...palette, leafiness: 0 }, trunk, 0)
      bigTree(scene, 3.5, 8, 0.22, 'second pine', { ...palette, leafiness: 0 }, trunk, 0)
      const random = seeded('pine stand')
      for (let pine = 0; pine < 46; pine++) {
        const z = between(random, 9, 34)
        const x = between(random, -1, 1) * scene.halfWidth(z)
        const radius = between(random, 0.09, 0.17)
        const color = shaded(trunk, between(random, 0.7, 1.05))
        // Leaves an opening in front of the camera. The draws above have already been made, so the
        // places of the other pines don't depend on this rule.
        if (z < 13 && Math.abs(x) < 2) continue
        // Lean and boughs are drawn from the shared stream while the callback runs, so they depend
        // on the order in which the pines are painted. Their places don't, because those are drawn
        // in the loop.
        scene.add(z, () => {
          scene.wood([x, 0, z], [x + between(random, -0.2, 0.2), 12, z], radius, radius * 0.7, color, `pine ${pine}`)
          foot(scene, x, z, radius, `pine ${pine}`, palette)
          for (let bough = 0; bough < 7; bough++) {
            const leaves: Leaves = { colors: needles, size: 0.08, slim: 0.2, droop: between(random, -0.5, 0.5) }
            const place = [x + between(random, -1.3, 1.3), between(random, 3.2, 9), z] as const
            scene.foliage(place, between(random, 0.4, 0.8), leaves, `pine ${pine} ${bough}`, 0.7)
          }
        })
      }
    },
  },
  gate: {
    lens: lens(0.4, 1.25),
    woodsFrom: 27,
    trees: 40,
    conifers: 4,
    shrubs: 18,
    skyline: 0.12,
    grassHeight: 0.18,
    grass: 9000,
    litter: 500,
    // Two wheel ruts, 0.75 m to either side of a line that drifts slowly to the right: at 10 m
    // they lie at 0.35 and 1.85. Taking the larger value instead of the sum keeps the result
    // within 1.
    bare: (x, z) =>
      Math.max(track(d => 0.6 + d * 0.05 - 0.75, 0.3)(x, z), track(d => 0.6 + d * 0.05 + 0.75, 0.3)(x, z)),
    extras: scene => fence(scene),
  },
  pond: {
    lens: lens(0.38, 1.3),
    woodsFrom: 22,
    trees: 34,
    conifers: 12,
    shrubs: 22,
    skyline: 0.17,
    grassHeight: 0.17,
    grass: 5200,
    litter: 700,
    // Water lies between 8.5 and 20 m only. Its left edge moves from -3.5 to -17.3, and the right
    // edge of 30 is far outside a normal photo, so the pond seems to go on there.
    water: z => (z < 8.5 || z > 20 ? [0, 0] : [-3.5 - (z - 8.5) * 1.2, 30]),
    extras: (scene, palette) => {
      const random = seeded('pond reeds')
      for (let reed = 0; reed < 330; reed++) {
        const shore = random() < 0.6
        // Reeds line both shores, around the 8.5 and 20 m at which the water begins and ends.
        const z = shore ? between(random, 7.7, 8.7) : between(random, 19, 21)
        const x = shore ? between(random, 1.2, 6) : between(random, -14, 14)
        const color = shaded(oneOf(palette.grass, random), between(random, 0.6, 1.05))
        const tuftRandom = seeded(`pond reed ${reed}`)
        scene.add(z, () => scene.tuft(x, z, between(tuftRandom, 0.6, 1.25), 4, color, tuftRandom, 0.008))
      }
      scene.add(11, () => scene.wood([-2.4, 0.05, 11.5], [1.1, 0.5, 10.6], 0.13, 0.05, [0.42, 0.38, 0.33], 'pond snag'))
    },
  },
}
