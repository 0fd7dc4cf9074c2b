/*
 * Holds the colors that landscapes are painted with, as red, green and blue from 0 to 1. There is
 * a palette for each season and a few colors that don't depend on it. Painters pick from the lists
 * at random and darken or brighten what they get.
 */
import type { Color } from './figure'
import type { Season } from './manifest'

export interface Palette {
  /** Color of distant grass. `canopy` is the color of distant woods. */
  turf: Color
  canopy: Color
  /**
   * The first entry equals `turf` in each season, so near grass matches distant grass.
   */
  grass: readonly Color[]
  /**
   * Contains the `canopy` color in each season. It mustn't be empty, or leaves would be painted in
   * a neutral gray.
   */
  leaves: readonly Color[]
  litter: readonly Color[]
  soil: Color
  /** How many leaves the trees have, from 0 to 1. */
  leafiness: number
}

/**
 * `leafiness` scales the number of leaf clusters. A woodland tree gets 20 * 0.75 = 15 in spring,
 * but just one in winter, as 0.6 is rounded up.
 */
export const palettes: Record<Season, Palette> = {
  spring: {
    turf: [0.42, 0.52, 0.24],
    canopy: [0.4, 0.5, 0.2],
    grass: [
      [0.42, 0.52, 0.24],
      [0.36, 0.47, 0.2],
      [0.5, 0.56, 0.3],
    ],
    leaves: [
      [0.46, 0.55, 0.24],
      [0.4, 0.5, 0.2],
      [0.52, 0.58, 0.3],
    ],
    litter: [
      [0.42, 0.34, 0.24],
      [0.36, 0.3, 0.2],
      [0.5, 0.42, 0.3],
    ],
    soil: [0.31, 0.27, 0.18],
    leafiness: 0.75,
  },
  summer: {
    turf: [0.38, 0.45, 0.2],
    canopy: [0.23, 0.33, 0.13],
    grass: [
      [0.38, 0.45, 0.2],
      [0.31, 0.4, 0.17],
      [0.52, 0.52, 0.29],
    ],
    leaves: [
      [0.27, 0.37, 0.15],
      [0.23, 0.33, 0.13],
      [0.34, 0.42, 0.18],
    ],
    litter: [
      [0.36, 0.3, 0.2],
      [0.3, 0.26, 0.17],
      [0.44, 0.37, 0.25],
    ],
    soil: [0.27, 0.25, 0.15],
    leafiness: 1,
  },
  autumn: {
    turf: [0.56, 0.47, 0.28],
    canopy: [0.55, 0.3, 0.12],
    grass: [
      [0.56, 0.47, 0.28],
      [0.48, 0.42, 0.23],
      [0.64, 0.54, 0.34],
    ],
    leaves: [
      [0.62, 0.4, 0.14],
      [0.55, 0.3, 0.12],
      [0.6, 0.48, 0.2],
      [0.42, 0.38, 0.17],
    ],
    litter: [
      [0.56, 0.37, 0.2],
      [0.47, 0.3, 0.16],
      [0.66, 0.48, 0.28],
      [0.38, 0.26, 0.16],
    ],
    soil: [0.35, 0.26, 0.16],
    leafiness: 0.5,
  },
  winter: {
    turf: [0.64, 0.57, 0.42],
    canopy: [0.42, 0.31, 0.2],
    grass: [
      [0.64, 0.57, 0.42],
      [0.55, 0.49, 0.36],
      [0.7, 0.63, 0.48],
    ],
    leaves: [[0.42, 0.31, 0.2]],
    litter: [
      [0.87, 0.9, 0.95],
      [0.8, 0.84, 0.9],
      [0.93, 0.95, 0.98],
    ],
    soil: [0.85, 0.88, 0.93],
    leafiness: 0.03,
  },
}

export const bark: readonly Color[] = [
  [0.4, 0.35, 0.29],
  [0.34, 0.3, 0.25],
  [0.46, 0.42, 0.36],
]
/**
 * Conifers use these in each season, so they stay green in winter.
 */
export const needles: readonly Color[] = [
  [0.2, 0.29, 0.17],
  [0.17, 0.25, 0.15],
  [0.25, 0.33, 0.2],
]
export const overcast: Color = [0.83, 0.87, 0.9]
