/** A random number generator. Each call returns the next number between 0 and 1. */
export type Random = () => number

/** Returns a random number generator that always returns the same sequence for the same seed. */
export function seeded(seed: string): Random {
  let state = 2166136261
  for (const letter of seed) state = Math.imul(state ^ letter.charCodeAt(0), 16777619)
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296
  }
}

export const between = (random: Random, low: number, high: number) => low + (high - low) * random()

function corner(x: number, y: number): number {
  let mixed = Math.imul(x, 374761393) + Math.imul(y, 668265263)
  mixed = Math.imul(mixed ^ (mixed >>> 13), 1274126177)
  return ((mixed ^ (mixed >>> 16)) >>> 0) / 4294967296
}

function smoothNoise(x: number, y: number): number {
  const left = Math.floor(x)
  const top = Math.floor(y)
  const u = (x - left) ** 2 * (3 - 2 * (x - left))
  const v = (y - top) ** 2 * (3 - 2 * (y - top))
  const upper = corner(left, top) * (1 - u) + corner(left + 1, top) * u
  const lower = corner(left, top + 1) * (1 - u) + corner(left + 1, top + 1) * u
  return upper * (1 - v) + lower * v
}

/** Returns smooth, cloud-like noise between 0 and 1. More octaves add finer details. */
export function noise(x: number, y: number, octaves = 3): number {
  let sum = 0
  let weight = 0.5
  let total = 0
  let scale = 1
  for (let octave = 0; octave < octaves; octave++) {
    sum += smoothNoise(x * scale + octave * 17.3, y * scale - octave * 9.1) * weight
    total += weight
    weight /= 2
    scale *= 2
  }
  return sum / total
}
