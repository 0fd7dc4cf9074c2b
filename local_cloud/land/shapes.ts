import { contours } from 'd3-contour'
import type { Feature, FeatureCollection, MultiPolygon, Position } from 'geojson'
import { heightAt, mileM, roadEastAt, roadNorthAt, streamAt, trailAt, waterAt, woodsAt } from './ground'
import { type Estate, lonLatOf } from './places'

const cellM = 58

/** An estate as shapes, for the look of a street map. */
export function landShapes(estate: Estate): FeatureCollection {
  return {
    type: 'FeatureCollection',
    features: [
      ...areas(estate, 'woods', (x, y) => woodsAt(x, y, 4), [0]),
      // Where a stream is narrow, only its line is left.
      ...areas(estate, 'water', waterAt, [20]),
      ...lines(estate, 'stream', streamAt, [0]),
      ...lines(estate, 'contour', (x, y) => heightAt(x, y, 4), range(200, 420, 20)),
      ...lines(estate, 'trail', trailAt, [0]),
      ...roads(estate),
    ],
  }
}

const range = (from: number, to: number, step: number) =>
  Array.from({ length: Math.floor((to - from) / step) + 1 }, (_, index) => from + index * step)

type Field = (x: number, y: number) => number

function areas(estate: Estate, kind: string, field: Field, levels: number[]): Feature<MultiPolygon>[] {
  const { x: middleX, y: middleY, reachM } = estate
  const cells = Math.round((reachM * 2) / cellM)
  const values = Array.from({ length: cells * cells }, (_, index) =>
    field(middleX - reachM + (index % cells) * cellM, middleY - reachM + Math.floor(index / cells) * cellM),
  )
  // Sample points lie in the middle of their cells.
  const place = ([column = 0, row = 0]: Position): Position =>
    rounded(lonLatOf({ x: middleX - reachM + (column - 0.5) * cellM, y: middleY - reachM + (row - 0.5) * cellM }))
  return contours()
    .size([cells, cells])
    .thresholds(levels)(values)
    .map(({ coordinates, value }) => ({
      type: 'Feature',
      properties: { kind, value },
      geometry: { type: 'MultiPolygon', coordinates: coordinates.map(rings => rings.map(ring => ring.map(place))) },
    }))
}

/** The edges of areas, without the frame that cuts them off. */
function lines(estate: Estate, kind: string, field: Field, levels: number[]): Feature[] {
  const { x, y, reachM } = estate
  const [west, north] = lonLatOf({ x: x - reachM, y: y - reachM })
  const [east, south] = lonLatOf({ x: x + reachM, y: y + reachM })
  const margin = ((east - west) * cellM) / reachM
  const isInside = ([lon = 0, lat = 0]: Position) =>
    lon > west + margin && lon < east - margin && lat < north - margin && lat > south + margin
  return areas(estate, kind, field, levels).map(({ properties, geometry }) => ({
    type: 'Feature',
    properties,
    geometry: {
      type: 'MultiLineString',
      coordinates: geometry.coordinates.flat().flatMap(ring => partsOf(ring, isInside)),
    },
  }))
}

function partsOf(ring: readonly Position[], isWanted: (position: Position) => boolean): Position[][] {
  const parts: Position[][] = [[]]
  for (const position of ring) {
    if (isWanted(position)) parts.at(-1)?.push(position)
    else if (parts.at(-1)?.length) parts.push([])
  }
  return parts.filter(({ length }) => length > 1)
}

function roads({ x, y, reachM }: Estate): Feature[] {
  const steps = range(-reachM, reachM, 120)
  const linesAround = (middle: number) =>
    range(Math.ceil((middle - reachM) / mileM), Math.floor((middle + reachM) / mileM), 1)
  const toEast = linesAround(y).map(row => steps.map(step => ({ x: x + step, y: roadEastAt(x + step, row) })))
  const toNorth = linesAround(x).map(column => steps.map(step => ({ x: roadNorthAt(y + step, column), y: y + step })))
  return [...toEast, ...toNorth].map((spots, index) => ({
    type: 'Feature',
    properties: { kind: 'road', name: `County Road ${101 + index * 7}` },
    geometry: { type: 'LineString', coordinates: spots.map(spot => rounded(lonLatOf(spot))) },
  }))
}

/** To the metre. */
const rounded = ([lon, lat]: Position): Position => [Number(lon?.toFixed(5)), Number(lat?.toFixed(5))]
