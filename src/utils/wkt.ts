import type { Geometry, Position } from 'geojson'
import type { LocationCoordinates } from '../models/location_coordinates'

/**
 * Parses a shape in WKT, the text format in which servers send the borders of land and the shapes that users have
 * drawn. Throws an error if the text is invalid or has a third dimension.
 */
export function readWkt(text: string): Geometry {
  const reader = new Reader(text)
  const geometry = reader.geometry()
  reader.end()
  return geometry
}

const writePoints = (points: readonly LocationCoordinates[]) =>
  `(${points.map(({ lon, lat }) => `${formatDecimalDegrees(lon)} ${formatDecimalDegrees(lat)}`).join(', ')})`

/** Formats a polygon. Pass the outline first, then the holes. */
export function convertPolygonToWkt(rings: readonly (readonly LocationCoordinates[])[]): string {
  return rings.length === 0 ? 'POLYGON EMPTY' : `POLYGON (${rings.map(writePoints).join(', ')})`
}

export const convertLineToWkt = (points: readonly LocationCoordinates[]): string =>
  points.length === 0 ? 'LINESTRING EMPTY' : `LINESTRING ${writePoints(points)}`

/** Formats a number with a decimal point, even if it's a whole number: "30.0". */
export const formatDecimalDegrees = (value: number) => {
  const text = String(value)
  return /^-?\d+$/.test(text) ? `${text}.0` : text
}

class Reader {
  #at = 0
  constructor(private readonly text: string) {}

  geometry(): Geometry {
    const word = this.#take(/\s*([A-Z]+)\s*(?=\()/y)[1]
    switch (word) {
      case 'POINT': {
        const [point = []] = this.#list(this.#position)
        return { type: 'Point', coordinates: point }
      }
      case 'LINESTRING':
        return { type: 'LineString', coordinates: this.#line() }
      case 'MULTILINESTRING':
        return { type: 'MultiLineString', coordinates: this.#lines() }
      case 'POLYGON':
        return { type: 'Polygon', coordinates: this.#lines() }
      case 'MULTIPOLYGON':
        return { type: 'MultiPolygon', coordinates: this.#list(this.#lines) }
      case 'GEOMETRYCOLLECTION':
        return { type: 'GeometryCollection', geometries: this.#list(() => this.geometry()) }
      default:
        throw new Error('Invalid wkt string format')
    }
  }

  end(): void {
    this.#take(/\s*$/y)
  }

  readonly #position = (): Position => {
    const text = this.#take(/[^,()]*/y)[0]
    const parts = text.trim().split(/\s+/)
    const numbers = parts.map(Number)
    if (parts.length !== 2 || parts.includes('') || !numbers.every(Number.isFinite)) {
      throw new Error(`Invalid coordinate format: ${text}`)
    }
    return numbers
  }
  readonly #line = () => this.#list(this.#position)
  readonly #lines = () => this.#list(this.#line)

  /** Parses a comma-separated list in parentheses. */
  #list<T>(member: () => T): T[] {
    const members: T[] = []
    this.#take(/\s*\(/y)
    do members.push(member())
    while (this.#take(/\s*([,)])/y)[1] === ',')
    return members
  }

  #take(pattern: RegExp): RegExpExecArray {
    pattern.lastIndex = this.#at
    const match = pattern.exec(this.text)
    if (!match) throw new Error('Invalid wkt string format')
    this.#at = pattern.lastIndex
    return match
  }
}
