/*
 * Paints the still landscape of a site from its plan and the palette of the season. The backdrop
 * and the water come first; then the steps hand drawing callbacks to the scene, together with a
 * distance, and a single paintAll finishes the picture. The growing steps share one random stream
 * that is seeded with the site alone, so their order and their number of draws decide where plants
 * stand. Water and bare ground, as the plan describes them, keep plants away.
 */
import type { Color } from './figure'
import { blended, farGround, Landscape, oneOf, shaded } from './landscape'
import type { Season, Site } from './manifest'
import { bark, overcast, type Palette, palettes } from './palettes'
import { between, noise, type Random, seeded } from './random'
import { conifer, shrub, water, woodlandTree } from './scenery'
import { type Plan, plans } from './sites'

interface Painting {
  site: Site
  plan: Plan
  palette: Palette
  scene: Landscape
  /** Color of distant woods. */
  woods: Color
  /** Width of the image compared with a normal photo. Panoramas are several times as wide. */
  views: number
  /**
   * Shared by the growing steps, and moved on by each draw. An added or removed draw therefore
   * shifts whatever is placed after it.
   */
  random: Random
}

/**
 * Paints a site in a season. The plants are at the same places in all seasons, but look different in each of them.
 */
export function paintSite(site: Site, season: Season, width: number, height: number): Landscape {
  const plan = plans[site]
  const palette = palettes[season]
  const scene = new Landscape(width, height, plan.lens, season === 'winter')
  const woods = blended(shaded(palette.canopy, 0.7), [0.36, 0.35, 0.34], scene.snow ? 0.9 : 0.45)
  // A picture of 1280 × 720 has 1 view, and the panorama of 4000 × 360 has 6.25. The plant counts
  // are multiplied by this, so a picture of another shape also uses the random stream differently.
  const work: Painting = { site, plan, palette, scene, woods, views: width / height / (16 / 9), random: seeded(site) }
  paintGround(work)
  if (plan.water) water(scene, plan.water, scene.snow)
  growFarWoods(work)
  growWoods(work)
  coverGround(work)
  plan.extras(scene, palette, season)
  // Must come after the extras, because they add callbacks to the scene too.
  scene.paintAll()
  return scene
}

/**
 * A plan without this function has no bare ground, hence 0.
 */
const bareness = ({ plan }: Painting, x: number, z: number) => plan.bare?.(x, z) ?? 0

function isWater({ plan }: Painting, x: number, z: number): boolean {
  // An empty range stands for no water at this distance. The check right > left is needed for it:
  // with the margin of 0.1 m alone, a plant at x = 0 would count as standing in water.
  const [left, right] = plan.water?.(z) ?? [0, 0]
  return right > left && x > left - 0.1 && x < right + 0.1
}

function isFreeOfTrees(work: Painting, x: number, z: number): boolean {
  // Keeps a wedge in front of the camera open, so that trunks don't hide the animals: at 10 m it
  // reaches 1.6 m to either side. From 14 m on, trees may stand in the middle.
  const inView = z < 14 && Math.abs(x) < z * 0.16
  return inView || isWater(work, x, z) || bareness(work, x, z) > 0.2
}

function paintGround(work: Painting): void {
  const { plan, palette, scene, woods } = work
  // The amount of litter also chooses the ground: creek, ridge, trail and pines get bare soil, the
  // other sites a meadow.
  const underTrees = plan.litter > 3000
  const meadow = blended(shaded(palette.turf, 0.75), palette.soil, scene.snow ? 0.8 : 0.2)
  const grown = underTrees ? palette.soil : meadow
  const path: Color = scene.snow ? [0.74, 0.78, 0.85] : blended(palette.soil, [0.5, 0.42, 0.32], 0.65)
  // The skyline uses woodsFrom merely as a second noise coordinate. It differs between the sites,
  // which gives each its own outline of the tree tops.
  scene.paintBackdrop(
    overcast,
    woods,
    across => plan.skyline * (0.75 + 0.5 * noise(across * 3 + 9, plan.woodsFrom, 3)),
    (x, z) => {
      // Adds coarse noise for large patches and fine noise for grain. Snow keeps only 0.16 of the
      // variation: 0.72 becomes about 0.94, and 1.28 about 1.02.
      const rough = 0.72 + 0.3 * noise(x * 1.3, z * 0.9, 3) + 0.26 * noise(x * 14, z * 9, 2)
      return shaded(blended(grown, path, bareness(work, x, z)), scene.snow ? 0.82 + rough * 0.16 : rough)
    },
  )
}

function growFarWoods({ site, plan, palette, scene, woods, views, random }: Painting): void {
  const colors = scene.snow ? [woods] : palette.leaves.map(leaf => blended(leaf, woods, 0.5))
  for (let index = 0; index < 130 * views; index++) {
    const z = between(random, 36, 68)
    const x = between(random, -1.1, 1.1) * scene.halfWidth(z)
    // Turns the skyline, a share of the picture's height, into meters at this distance. At the
    // creek, 0.5 × 40 / 1.78 gives 11.2 m at 40 m, and the factor 1.15 lets a few masses rise to
    // 12.9 m.
    const up = random() * ((plan.skyline * z) / plan.lens.focal) * 1.15
    scene.add(z, () => {
      if (index % 3 === 0) scene.wood([x, 0, z], [x, up + 1, z], 0.17, 0.02, shaded(woods, 0.8), `${site} far ${index}`)
      scene.foliage([x, up, z], 2.6, { colors, size: 0.2 }, `${site} far mass ${index}`, scene.snow ? 0.35 : 0.9)
    })
  }
}

function growWoods(work: Painting): void {
  const { site, plan, palette, scene, views, random } = work
  for (let index = 0; index < plan.trees * views; index++) {
    // The exponent crowds the trees toward the front edge of the woods: a draw of 0.5 becomes
    // 0.38, which is 12.9 m behind the edge instead of 17 m.
    const z = plan.woodsFrom + random() ** 1.4 * (plan.woodsFrom > 20 ? 25 : 34)
    const x = between(random, -1.1, 1.1) * scene.halfWidth(z)
    const radius = between(random, 0.06, 0.22)
    const color = shaded(oneOf(bark, random), between(random, 0.75, 1.1))
    // Checked after the draws, so a skipped tree uses up as many as a planted one. Changing the
    // water or bare ground of a site then removes trees without moving the others.
    if (isFreeOfTrees(work, x, z)) continue
    scene.add(z, () => woodlandTree(scene, x, z, radius, `${site} tree ${index}`, palette, color))
  }
  for (let index = 0; index < plan.conifers * views; index++) {
    const z = plan.woodsFrom + 1 + random() ** 1.2 * 26
    const x = between(random, -1.1, 1.1) * scene.halfWidth(z)
    const tall = between(random, 4, 11)
    if (isFreeOfTrees(work, x, z)) continue
    scene.add(z, () => conifer(scene, x, z, tall, `${site} conifer ${index}`))
  }
  for (let index = 0; index < plan.shrubs * views; index++) {
    // Shrubs may stand a little in front of the trees: at the creek they start at 9.9 m, the trees
    // at 11 m.
    const z = plan.woodsFrom * between(random, 0.9, 1.5)
    const x = between(random, -1.05, 1.05) * scene.halfWidth(z)
    const size = between(random, 0.5, 1.3)
    if (isFreeOfTrees(work, x, z)) continue
    scene.add(z, () => shrub(scene, x, z, size, `${site} shrub ${index}`, palette))
  }
}

/** Adds fallen leaves and grass. They are spread evenly over the photo, not over the ground. */
function coverGround(work: Painting): void {
  const { site, plan, palette, scene, views, random } = work
  // Distance of the ground that would appear 12 % below the lower edge of the picture, so that
  // leaves and grass also cross that edge. At the creek it is 1.78 × 1.3 / 0.76, about 3 m.
  const nearest = (scene.lens.focal * scene.lens.eyeHeight) / (1.12 - scene.lens.horizon)
  const spot = () => {
    // Ground at distance z appears below the horizon by an amount proportional to 1 / z. Drawing 1
    // / z evenly thus spreads the spots evenly over the photo, from nearest to 20 times as far. At
    // the creek, a draw of 0.5 gives 5.8 m.
    const z = nearest / (0.05 + 0.95 * random())
    return [between(random, -1.05, 1.05) * scene.halfWidth(z), z] as const
  }
  for (let index = 0; index < plan.litter * views; index++) {
    const [x, z] = spot()
    const size = between(random, 0.018, 0.05)
    const turn = random() * 6
    const tone = scene.snow ? between(random, 0.9, 1.03) : between(random, 0.5, 1.2)
    const color = shaded(oneOf(palette.litter, random), tone)
    // Leaves are filed under the distance of the ground and not under their own z, unlike the
    // grass. The tiny share of the index gives each leaf a distinct distance, slightly smaller
    // than that of the leaf before.
    if (!isWater(work, x, z)) scene.add(farGround - index / 1e6, () => scene.speck(x, z, size, turn, color))
  }
  const tufts = plan.grass * views * (scene.snow ? 0.16 : 1)
  for (let index = 0; index < tufts; index++) {
    const [x, z] = spot()
    // The same noise sets height and brightness, so taller patches of grass are also lighter.
    const patch = noise(x * 0.7, z * 0.5, 2)
    const tall = plan.grassHeight * (0.45 + patch * 1.1)
    const color = shaded(oneOf(palette.grass, random), between(random, 0.55, 1.12) * (0.75 + patch * 0.4))
    // Thins the grass gradually: at a bareness of 0.5, 65 % of the tufts are dropped, and from
    // about 0.77 on none is left. A tuft in water skips the draw, so changing the water does move
    // the later tufts.
    if (isWater(work, x, z) || random() < bareness(work, x, z) * 1.3) continue
    // A stream of its own makes the shape of a tuft independent of when its callback runs.
    const tuftRandom = seeded(`${site} tuft ${index}`)
    scene.add(z, () => scene.tuft(x, z, tall, z > 14 ? 5 : 8, color, tuftRandom))
  }
}
