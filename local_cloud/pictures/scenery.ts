/*
 * Builds the things that stand or lie in a landscape from its basic shapes. Positions are in
 * meters, and seeds fix the random details. Water, large trees, rocks, the feeder and the fence
 * queue themselves with `scene.add`, and `paintAll` sorts them later. Woodland trees, shrubs,
 * conifers and the skirt around a trunk paint at once, so they have to be called from within a
 * queued function to be covered by nearer things.
 */
import type { Color } from './figure'
import { type Landscape, type Leaves, oneOf, shaded } from './landscape'
import type { Season } from './manifest'
import { needles, type Palette } from './palettes'
import { between, seeded } from './random'

/**
 * Splits the water into strips of 4 rows that are queued by distance, so that what stands behind a
 * strip is already painted when the strip reflects it. `edges` returns the left and right bank in
 * meters for a distance.
 */
export function water(scene: Landscape, edges: (z: number) => [number, number], snow: boolean): void {
  const horizon = scene.lens.horizon * scene.height
  const strip = 4
  // Starts well below the horizon, as the distance is divided by `y - horizon`.
  for (let row = Math.ceil(horizon) + 10; row < scene.height; row += strip) {
    const shape = new Path2D()
    const edge = [row, row + strip].map(y => {
      const z = (scene.meter(1) * scene.lens.eyeHeight) / (y - horizon)
      const [left, right] = edges(z)
      return { y, z, left: scene.at([left, 0, z])[0], right: scene.at([right, 0, z])[0] }
    })
    const [far, near] = edge
    // Skips strips where the banks meet or cross, so `edges` can end the water at any distance.
    if (!far || !near || near.right <= near.left || far.right <= far.left) continue
    shape.moveTo(far.left, far.y)
    shape.lineTo(far.right, far.y)
    shape.lineTo(near.right, near.y)
    shape.lineTo(near.left, near.y)
    scene.add(far.z, () => scene.mirror(row, strip, shape, snow ? [0.42, 0.47, 0.52] : [0.62, 0.67, 0.68], near.z))
  }
}

export function woodlandTree(
  scene: Landscape,
  x: number,
  z: number,
  radius: number,
  seed: string,
  palette: Palette,
  color: Color,
): void {
  const random = seeded(seed)
  const lean = between(random, -0.5, 0.5)
  const top = between(random, 6, 10)
  scene.wood([x, 0, z], [x + lean, top, z], radius, radius * 0.25, color, seed, between(random, -0.12, 0.12))
  foot(scene, x, z, radius, seed, palette)
  for (let limb = 0; limb < 6; limb++) {
    const up = between(random, 1.6, top)
    // Limbs rise to the right, or at the same range of angles mirrored to the left.
    const angle = random() < 0.5 ? between(random, 0.3, 1.1) : Math.PI - between(random, 0.3, 1.1)
    // Starts on the straight line from foot to top. With a `lean` of 0.5 and a `top` of 10, a limb
    // at 4 m is shifted by 0.2 m.
    scene.branches(
      [x + (lean * up) / top, up, z],
      angle,
      between(random, 0.5, 1.1),
      radius * 0.32,
      color,
      `${seed} ${limb}`,
    )
  }
  const leaves: Leaves = { colors: palette.leaves, size: 0.05 }
  const masses = Math.round(20 * palette.leafiness)
  for (let mass = 0; mass < masses; mass++) {
    const place = [x + between(random, -2.1, 2.1), between(random, 1.9, top + 0.7), z] as const
    scene.foliage(place, between(random, 0.4, 0.85), leaves, `${seed} mass ${mass}`, 0.75)
  }
}

export function shrub(scene: Landscape, x: number, z: number, size: number, seed: string, palette: Palette): void {
  scene.branches([x, 0, z], 1.57, size * 0.55, 0.014, [0.3, 0.26, 0.21], seed)
  const random = seeded(`${seed} leaves`)
  const leaves: Leaves = { colors: palette.leaves, size: 0.035 }
  // In winter the shrub stays bare, as 9 * 0.03 rounds to 0.
  const masses = Math.round(9 * palette.leafiness)
  for (let mass = 0; mass < masses; mass++) {
    const up = size * between(random, 0.25, 1.15)
    scene.foliage([x + between(random, -0.6, 0.6) * size, up, z], size * 0.4, leaves, `${seed} ${mass}`)
  }
}

/** Paints grass, leaves or snow around the foot of a trunk, so that it seems to grow out of the ground. */
export function foot(scene: Landscape, x: number, z: number, radius: number, seed: string, palette: Palette): void {
  const random = seeded(`${seed} foot`)
  // The front of the trunk, so that the skirt is nearer than the wood in the relief. It covers the
  // trunk's lower end only if it's painted after the trunk.
  const near = z - radius
  if (scene.snow) {
    const drift = new Path2D()
    const [px, py] = scene.at([x, 0, near])
    const unit = scene.meter(near)
    drift.ellipse(px, py, (radius * 1.25 + 0.08) * unit, (radius * 0.2 + 0.05) * unit, 0, 0, 7)
    scene.fill(drift, [0.84, 0.88, 0.94], near)
    return
  }
  for (let tuft = 0; tuft < 12; tuft++) {
    // Every third tuft takes a litter color, which makes 4 of the 12.
    const color = shaded(oneOf(tuft % 3 ? palette.grass : palette.litter, random), between(random, 0.45, 0.85))
    scene.tuft(x + between(random, -1.7, 1.7) * radius, near, between(random, 0.08, 0.24), 7, color, random)
  }
}

/** Paints a large tree, by which a site can be recognized. */
export function bigTree(
  scene: Landscape,
  x: number,
  z: number,
  radius: number,
  seed: string,
  palette: Palette,
  color: Color,
  lean: number,
): void {
  scene.add(z, () => {
    scene.wood([x, -0.02, z], [x + lean, 4.5, z], radius, radius * 0.8, color, seed, lean * 0.2)
    foot(scene, x, z, radius, seed, palette)
    // The limb starts at about 40 % of the trunk's height and grows against the lean: if the tree
    // leans right, 2.5 radians points to the upper left. It stays bare if `leafiness` is 0.2 or
    // less.
    scene.branches(
      [x + lean * 0.4, 1.9, z],
      lean > 0 ? 2.5 : 0.6,
      0.8,
      radius * 0.22,
      color,
      `${seed} limb`,
      palette.leafiness > 0.2 ? { colors: palette.leaves, size: 0.04 } : undefined,
    )
  })
}

export function conifer(scene: Landscape, x: number, z: number, tall: number, seed: string): void {
  const random = seeded(seed)
  const bare = between(random, 0.2, 1.6)
  scene.wood([x, 0, z], [x, tall, z], 0.02 * tall, 0.02, [0.32, 0.25, 0.2], seed)
  const tiers = Math.round(tall * 3.2)
  // Goes from the top down, so lower tiers overlap the ones above. A height of 6 m gives 19 steps
  // and thus 20 tiers.
  for (let tier = tiers; tier >= 0; tier--) {
    const up = bare + ((tall - bare) * tier) / tiers
    // Grows from 0.12 m at the top towards the ground, which gives the tree its cone shape.
    const reach = (tall - up) * 0.2 + 0.12
    for (const side of [-1, 0, 1]) {
      const leaves: Leaves = {
        colors: needles,
        size: 0.06,
        slim: 0.2,
        droop: side * 0.45 + between(random, -0.2, 0.2),
      }
      scene.foliage(
        [x + side * reach * 0.62, up - Math.abs(side) * reach * 0.25, z],
        reach * 0.55,
        leaves,
        `${seed} ${tier} ${side}`,
        0.8,
      )
      // Snow goes on the outer clusters only, and after their needles, so that it lies on top.
      if (scene.snow && side !== 0) {
        const white: Leaves = { ...leaves, colors: [[0.74, 0.78, 0.83]], slim: 0.3 }
        scene.foliage([x + side * reach * 0.6, up + 0.05, z], reach * 0.42, white, `${seed} snow ${tier} ${side}`, 0.3)
      }
    }
  }
}

export function rock(scene: Landscape, x: number, z: number, size: number, seed: string, season: Season): void {
  scene.add(z, () => {
    const random = seeded(seed)
    const gray = shaded([0.5, 0.48, 0.44], between(random, 0.6, 1.1))
    for (const [tone, lift, share] of [
      [0.55, 0, 1],
      [0.95, 0.2, 0.86],
      [season === 'winter' ? 1.7 : 1.2, 0.42, 0.6],
    ] as const) {
      const shape = new Path2D()
      const [px, py] = scene.at([x, size * lift, z])
      const unit = size * share * scene.meter(z)
      // Seeded again for each layer, so that all three share one outline, each smaller, higher and
      // brighter than the one before.
      const wobble = seeded(seed)
      for (let corner = 0; corner < 9; corner++) {
        const angle = (corner / 9) * 2 * Math.PI
        const out = unit * between(wobble, 0.82, 1.12)
        shape.lineTo(px + Math.cos(angle) * out * 1.25, py + Math.sin(angle) * out * 0.55)
      }
      scene.fill(shape, shaded(gray, tone), z)
    }
  })
}

/** Paints a feeder: a barrel on three legs. */
export function feeder(scene: Landscape, x: number, z: number): void {
  const steel: Color = [0.4, 0.41, 0.36]
  const drum: Color = [0.3, 0.34, 0.22]
  // Each leg is queued at its own distance. The two behind the barrel are painted before it, the
  // one at -0.6 after it.
  for (const [side, back] of [
    [-0.75, 0.3],
    [0.8, 0.25],
    [0.1, -0.6],
  ] as const) {
    scene.add(z + back, () =>
      scene.wood(
        [x + side, 0, z + back],
        [x + side * 0.32, 1.75, z + back * 0.3],
        0.026,
        0.026,
        steel,
        `feeder ${side}`,
      ),
    )
  }
  scene.add(z - 0.2, () => {
    scene.wood([x, 1.02, z], [x, 1.16, z], 0.09, 0.09, [0.2, 0.2, 0.2], 'feeder motor')
    scene.wood([x, 1.15, z], [x, 1.3, z], 0.07, 0.3, drum, 'feeder funnel')
    scene.wood([x, 1.28, z], [x, 2.05, z], 0.3, 0.3, drum, 'feeder drum')
    scene.wood([x, 2.03, z], [x, 2.16, z], 0.33, 0.1, shaded(drum, 1.25), 'feeder lid')
  })
}

export function fence(scene: Landscape): void {
  const post: Color = [0.46, 0.42, 0.36]
  const wire = (from: readonly [number, number, number], to: readonly [number, number, number]) => {
    const line = new Path2D()
    line.moveTo(...scene.at(from))
    line.lineTo(...scene.at(to))
    scene.stroke(line, [0.5, 0.49, 0.47], 1.1, (from[2] + to[2]) / 2)
  }
  const posts = [-13, -10.4, -7.8, -5.2, -2.6, -1.3, 3.4, 5, 7.6, 10.2, 12.8]
  posts.forEach((x, index) => {
    const z = 11.5
    const thick = x === -1.3 || x === 3.4 ? 0.11 : 0.055
    scene.add(z, () => {
      scene.wood([x, 0, z], [x + 0.02, thick > 0.1 ? 1.55 : 1.25, z], thick, thick * 0.95, post, `post ${index}`)
      const next = posts[index + 1]
      // The last post has no neighbor, and the gap after the post at -1.3 is the gateway, so
      // neither gets wires.
      if (next === undefined || x === -1.3) return
      for (const up of [0.35, 0.65, 0.92, 1.15]) wire([x, up, z], [next, up, z])
    })
  })
  // The gate stands open, turned towards the camera.
  const steel: Color = [0.56, 0.58, 0.57]
  // The whole gate is queued at one distance between its ends at 11.4 and 8.4 m, so it's painted
  // after the posts at 11.5 m.
  scene.add(10.2, () => {
    for (const up of [0.25, 0.48, 0.71, 0.94, 1.17]) {
      scene.wood([3.35, up, 11.4], [4.15, up, 8.4], 0.024, 0.024, steel, `gate ${up}`)
    }
    for (const share of [0.03, 0.5, 0.97]) {
      // Follows the slant of the rails: a share of 0.5 gives x = 3.75 and z = 9.9.
      const x = 3.35 + 0.8 * share
      const z = 11.4 - 3 * share
      scene.wood([x, 0.22, z], [x, 1.2, z], 0.026, 0.026, steel, `gate bar ${share}`)
    }
  })
}
