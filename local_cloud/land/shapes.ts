import { contours } from 'd3-contour'
import type { Feature, FeatureCollection, MultiPolygon, Position } from 'geojson'
import { crossingAt, heightAt, isRoadToEast, isRoadToSouth, mileM, streamAt, trailAt, waterAt, woodsAt } from './ground'
import { type Estate, lonLatOf, type Spot } from './places'

/** Width of a grid cell in meters, for calculating the edges of woods and water. */
const cellM = 60

type Area = Pick<Estate, 'x' | 'y' | 'reachM'>

/**
 * Returns the woods, water, contours, trails and roads for the street map of an estate, which is an area with devices.
 * Toward its edge, woods get sparse.
 */
export function landShapes({ x, y, reachM }: Estate): FeatureCollection {
  const estate = { x, y, reachM: reachM * 1.3 }
  const thinning = (x: number, y: number) => Math.max(0, edgePosition(estate, { x, y }) + 0.25)
  return {
    type: 'FeatureCollection',
    features: [
      ...areas(estate, 'woods', (x, y) => woodsAt(x, y, 4) - thinning(x, y), [0]),
      // Areas of water. The narrow parts of streams aren't included, because they are drawn as lines.
      ...areas(estate, 'water', waterAt, [20]),
      ...lines(estate, 'stream', streamAt, [0]),
      ...lines(estate, 'contour', (x, y) => heightAt(x, y, 4), range(200, 420, 20)),
      ...lines(estate, 'trail', trailAt, [0]),
      ...roads(estate),
    ],
  }
}

/** Returns -1 in the middle of an estate, rising to 0 at its edge. */
const edgePosition = (estate: Area, { x, y }: Spot) => Math.hypot(x - estate.x, y - estate.y) / estate.reachM - 1

const range = (from: number, to: number, step: number) =>
  Array.from({ length: Math.floor((to - from) / step) + 1 }, (_, index) => from + index * step)

type Field = (x: number, y: number) => number
function contoursOf({ x, y, reachM }: Area, field: Field, levels: number[], gapM: number) {
  const [left, top] = [x - reachM, y - reachM]
  const cells = Math.round((reachM * 2) / gapM)
  const values = Array.from({ length: cells * cells }, (_, index) =>
    field(left + (index % cells) * gapM, top + Math.floor(index / cells) * gapM),
  )
  // Converts a position in the grid of values to meters. `contours` treats each value as the middle of a grid cell,
  // so half a cell has to be subtracted.
  const spotOf = ([column = 0, row = 0]: Position): Spot => ({
    x: left + (column - 0.5) * gapM,
    y: top + (row - 0.5) * gapM,
  })
  return contours()
    .size([cells, cells])
    .thresholds(levels)(values)
    .map(({ coordinates, value }) => ({
      value,
      polygons: coordinates.map(rings => rings.map(ring => ring.map(spotOf))),
    }))
}

function areas(estate: Area, kind: string, field: Field, levels: number[]): Feature<MultiPolygon>[] {
  return contoursOf(estate, field, levels, cellM).map(({ value, polygons }) => ({
    type: 'Feature',
    properties: { kind, value },
    geometry: { type: 'MultiPolygon', coordinates: polygons.map(rings => rings.map(ring => ring.map(placeOf))) },
  }))
}

function lines(estate: Area, kind: string, field: Field, levels: number[]): Feature[] {
  return contoursOf(estate, field, levels, estate.reachM / 100).map(({ value, polygons }) =>
    line(
      { kind, value },
      // Omits the parts of contours that follow the edge of the estate.
      partsOf(polygons.flat(), spot => edgePosition(estate, spot) < -0.03),
    ),
  )
}

const line = (properties: object, parts: readonly (readonly Spot[])[]): Feature => ({
  type: 'Feature',
  properties,
  geometry: { type: 'MultiLineString', coordinates: parts.map(spots => spots.map(placeOf)) },
})

/**
 * Removes the points for which `isKept` returns false, and splits the lines there. Parts with a single point are left
 * out.
 */
function partsOf<T>(lines: readonly (readonly T[])[], isKept: (point: T) => boolean): T[][] {
  const parts: T[][] = []
  for (const points of lines) {
    parts.push([])
    for (const point of points) {
      if (isKept(point)) parts.at(-1)?.push(point)
      else if (parts.at(-1)?.length) parts.push([])
    }
  }
  return parts.filter(({ length }) => length > 1)
}

function roads(estate: Area): Feature[] {
  const linesAround = (middle: number) =>
    range(Math.floor((middle - estate.reachM) / mileM), Math.ceil((middle + estate.reachM) / mileM), 1)
  const [columns, rows] = [linesAround(estate.x), linesAround(estate.y)]
  const road = (miles: number[], hasRoad: (mile: number) => boolean, spotAt: (miles: number) => Spot) => {
    const eighths = range((miles[0] ?? 0) * 8, (miles.at(-1) ?? 0) * 8, 1).map(eighth => eighth / 8)
    // A crossing is on the road if the road exists on at least one side of it.
    const isOnRoad = (at: number) => hasRoad(Math.floor(at)) || hasRoad(Math.ceil(at) - 1)
    return partsOf([eighths], at => isOnRoad(at) && edgePosition(estate, spotAt(at)) < 0).map(part => part.map(spotAt))
  }
  return [
    ...rows.map(row =>
      road(
        columns,
        column => isRoadToEast(column, row),
        at => crossingAt(at, row),
      ),
    ),
    ...columns.map(column =>
      road(
        rows,
        row => isRoadToSouth(column, row),
        at => crossingAt(column, at),
      ),
    ),
  ].map((parts, index) => line({ kind: 'road', name: `County Road ${101 + index * 7}` }, parts))
}

/** Returns the longitude and latitude of a place, rounded to about a meter. */
const placeOf = (spot: Spot): Position => lonLatOf(spot).map(degrees => Number(degrees.toFixed(5)))
