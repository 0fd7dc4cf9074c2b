import { noise } from '../pictures/random'
import { minuteMs } from '../world/clock'
import { skyAt } from '../world/sky'
import { type Color, clear, paint, type Sampled, sampled } from './pictures'
import { gridOf, lonLatOf, nearestEstate, type Tile } from './places'

const localZone = 'America/Chicago'
const localReachM = 150_000
const windMPerMinute = 700

/**
 * Returns a function that calculates how wet each pixel is. Values above 0.55 mean rain. Near areas with devices, the
 * rain matches the weather that the app shows for these devices.
 */
function wetness(tile: Tile, at: number): Sampled {
  const drift = (at / minuteMs) * windMPerMinute
  const here = 0.42 + skyAt(at, localZone).chance / 500
  return sampled(tile, 256, (x, y) => {
    const cloud = noise((x - drift) / 90_000, y / 90_000, 5)
    const isLocal = Math.exp(-((nearestEstate({ x, y }).distanceM / localReachM) ** 2))
    return cloud + (here - cloud) * isLocal * 0.8
  })
}

/** Returns the temperature in degrees Fahrenheit, which falls toward the poles. */
function warmth(tile: Tile, at: number): Sampled {
  const here = skyAt(at, localZone).temperature
  return sampled(tile, 256, (x, y) => {
    const [, lat] = lonLatOf({ x, y })
    return here + (34.6 - Math.abs(lat)) * 1.7 + (noise(x / 240_000, y / 240_000, 3) - 0.5) * 26
  })
}

/** Colors, each with the lowest value that it stands for. */
type Scale = readonly (readonly [from: number, color: Color])[]

const onScale = (scale: Scale, value: number): Color => scale.findLast(([from]) => value >= from)?.[1] ?? clear

const radar: Scale = [
  [0.55, [70, 160, 90, 200]],
  [0.595, [120, 200, 80, 220]],
  [0.64, [240, 210, 60, 230]],
  [0.685, [220, 60, 50, 240]],
]
const rain: Scale = [
  [0.54, [176, 214, 255, 190]],
  [0.58, [104, 166, 255, 210]],
  [0.62, [46, 108, 235, 225]],
  [0.67, [26, 52, 168, 240]],
]
const degrees: Scale = [
  [-200, [142, 96, 196, 230]],
  [0, [92, 92, 214, 230]],
  [15, [62, 134, 232, 230]],
  [32, [74, 196, 222, 230]],
  [45, [86, 190, 120, 230]],
  [58, [196, 214, 84, 230]],
  [70, [246, 196, 66, 230]],
  [82, [240, 134, 52, 230]],
  [94, [212, 60, 48, 230]],
]
const snow: Scale = [
  [0, [226, 236, 250, 215]],
  [0.3, [168, 196, 244, 225]],
  [0.65, [132, 140, 228, 230]],
  [1.1, [150, 92, 200, 235]],
]
const drought: Scale = [
  [0.48, [250, 240, 110, 200]],
  [0.54, [246, 208, 138, 210]],
  [0.59, [242, 164, 50, 220]],
  [0.64, [214, 44, 34, 225]],
  [0.69, [112, 14, 20, 230]],
]
const danger: Scale = [
  [0.54, [255, 176, 60, 235]],
  [0.62, [255, 92, 92, 245]],
]

type Layer = (tile: Tile, at: number) => (column: number, row: number, x: number, y: number) => Color

/** Draws fires as round markers, which have the same size at every zoom. */
const fires: Layer = tile => {
  const { step } = gridOf(tile, 256)
  const cellM = Math.max(60_000, 2 ** Math.ceil(Math.log2(step * 56)))
  return (_column, _row, x, y) => {
    const [column, row] = [Math.floor(x / cellM), Math.floor(y / cellM)]
    if (noise(column * 5.3 + 0.5, row * 3.7 + 0.5, 1) < 0.62) return clear
    const off = noise(column * 9.1 + 0.5, row * 8.3 + 0.5, 1) / 2
    const pixels = Math.hypot(x - (column + 0.25 + off) * cellM, y - (row + 0.75 - off) * cellM) / step
    if (pixels > 9) return clear
    return pixels > 7 ? [255, 255, 255, 255] : pixels > 3 ? [230, 70, 30, 255] : [255, 206, 70, 255]
  }
}

const layers: Readonly<Record<string, Layer>> = {
  fradar: (tile, at) => {
    const wet = wetness(tile, at)
    return (column, row) => onScale(radar, wet(column, row))
  },
  'fqpf-1h': (tile, at) => {
    const wet = wetness(tile, at)
    return (column, row) => onScale(rain, wet(column, row))
  },
  ftemperatures: (tile, at) => {
    const warm = warmth(tile, at)
    return (column, row) => onScale(degrees, warm(column, row))
  },
  'fqsf-accum': (tile, at) => {
    const warm = warmth(tile, at)
    return (column, row) => onScale(snow, (30 - warm(column, row)) / 30)
  },
  'drought-monitor': tile => {
    const dry = sampled(tile, 256, (x, y) => noise(x / 700_000 + 30, y / 700_000, 4))
    return (column, row) => onScale(drought, dry(column, row))
  },
  'fires-obs-icons': fires,
  // The areas are hatched, to distinguish the risk of fires from actual fires.
  'fires-outlook': (tile, at) => {
    const day = Math.floor(at / (24 * 60 * minuteMs))
    const dry = sampled(tile, 256, (x, y) => noise(x / 420_000 + day / 3, y / 420_000 + 60, 3))
    return (column, row) => ((column + row) % 16 < 7 ? onScale(danger, dry(column, row)) : clear)
  },
}

/** Draws the weather layers with these codes, the last one on top. */
export function weatherPicture(tile: Tile, codes: string, minutes: number): Promise<Buffer> {
  const at = Date.now() + minutes * minuteMs
  const visibleLayers = codes.split(',').flatMap(code => (layers[code] ?? layers.fradar)?.(tile, at) ?? [])
  return paint(tile, 256, (x, y, column, row) => {
    const colors = visibleLayers.map(colorAt => colorAt(column, row, x, y))
    return colors.findLast(([, , , opacity]) => opacity > 0) ?? clear
  })
}
