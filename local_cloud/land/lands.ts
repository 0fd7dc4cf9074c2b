import { area, booleanPointInPolygon, polygon } from '@turf/turf'
import type { Feature, FeatureCollection, Polygon, Position } from 'geojson'
import { noise } from '../pictures/random'
import { crossingAt, mileM } from './ground'
import { type Estate, estates, lonLatOf, type Spot, spotAt } from './places'

interface Land {
  readonly kind: 'private' | 'public' | 'hunting'
  readonly id: number
  readonly name: string
  readonly color: string
  /** Details that the app shows, by label. */
  readonly facts: Readonly<Record<string, string>>
}

const owners = [
  'Hollis Whitcomb',
  'Tate Family Trust',
  'June Albright',
  'Red Oak Timber LLC',
  'Mercer & Sons',
  'Lowell Pruitt',
  'Cedar Knob Hunt Club',
  'Ada Lindqvist',
  'Boone Hargrove',
  'First Baptist Church',
  'Dale Ruckert',
  'Silver Fork Ranch',
]

const halfMile = mileM / 2
/**
 * The corners of all parcels form a grid, like the roads and fields. Returns the corner at a column and row of this
 * grid.
 */
const cornerAt = (column: number, row: number): Position => lonLatOf(crossingAt(column / 2, row / 2))

function parcels({ x, y, reachM }: Estate): Feature<Polygon, Land>[] {
  const [first, last] = [Math.floor((x - reachM) / halfMile), Math.ceil((x + reachM) / halfMile)]
  const [top, bottom] = [Math.floor((y - reachM) / halfMile), Math.ceil((y + reachM) / halfMile)]
  const features: Feature<Polygon, Land>[] = []
  for (let column = first; column < last; column += 1) {
    for (let row = top; row < bottom; row += 1) {
      const owner = Math.floor(noise(column / 1.7, row / 1.7, 1) * 997) % owners.length
      const ring = [
        [column, row],
        [column + 1, row],
        [column + 1, row + 1],
        [column, row + 1],
        [column, row],
      ].map(([east = 0, south = 0]) => cornerAt(east, south))
      const address = `${100 + ((column * 37 + row * 11) % 900)} County Road ${101 + (row % 40) * 7}`
      features.push(
        land([ring], {
          kind: 'private',
          id: column * 100_000 + row,
          name: owners[owner] ?? '',
          color: '#ffffff',
          facts: { County: 'Polk', State: 'Arkansas', 'Property address': address, 'Mailing address': address },
        }),
      )
    }
  }
  return features
}

const publicNames = ['Blue Ridge State Forest', 'Beaver Creek Wildlife Area', 'Old Mill County Park']
const huntingNames = ['Zone 12: deer, turkey', 'Zone 13: deer, black bear', 'Walk-in hunting area']
const colors = ['#4f9d69', '#d9a441', '#7f7bd1']

/** Creates large areas of land with irregular edges around an estate, which is an area with devices. */
function irregularAreas(estate: Estate, kind: 'public' | 'hunting'): Feature<Polygon, Land>[] {
  const names = kind === 'public' ? publicNames : huntingNames
  return names.map((name, index) => {
    const turn = ((index + (kind === 'public' ? 0 : 0.4)) / names.length) * 2 * Math.PI
    const reach = estate.reachM * 0.45
    const middle = { x: estate.x + Math.cos(turn) * reach, y: estate.y + Math.sin(turn) * reach }
    const corners = Array.from({ length: 48 }, (_, step) => {
      const angle = (step / 48) * 2 * Math.PI
      const distance = reach * (0.5 + 0.7 * noise(Math.cos(angle) * 2 + index * 9, Math.sin(angle) * 2 + 50, 3))
      return lonLatOf({ x: middle.x + Math.cos(angle) * distance, y: middle.y + Math.sin(angle) * distance })
    })
    return land([[...corners, ...corners.slice(0, 1)]], {
      kind,
      id: index + 1,
      name,
      color: colors[index] ?? '#ffffff',
      facts:
        kind === 'public'
          ? { Manager: 'State', Access: 'Open all year' }
          : { Season: 'Oct 1 to Jan 31', Bag: '2 deer', Rules: 'https://example.com/hunting/rules' },
    })
  })
}

const land = (coordinates: Position[][], properties: Land): Feature<Polygon, Land> => ({
  type: 'Feature',
  properties,
  geometry: { type: 'Polygon', coordinates },
})

const landCreators = {
  private: parcels,
  public: (estate: Estate) => irregularAreas(estate, 'public'),
  hunting: (estate: Estate) => irregularAreas(estate, 'hunting'),
}
export type LandKind = keyof typeof landCreators

export const landsOf = (kind: LandKind): FeatureCollection<Polygon, Land> => ({
  type: 'FeatureCollection',
  features: estates.flatMap(landCreators[kind]),
})

/** Returns all land of a kind at a location, in the format of the third-party land service. */
export function describeLands(kind: LandKind, place: { readonly lon: number; readonly lat: number }) {
  const distanceTo = ({ x, y }: Spot) => Math.hypot(x - spotAt(place).x, y - spotAt(place).y)
  const [nearest] = estates.toSorted((a, b) => distanceTo(a) - distanceTo(b))
  const hits = nearest ? landCreators[kind](nearest) : []
  return hits
    .filter(({ geometry }) => booleanPointInPolygon([place.lon, place.lat], geometry))
    .map(({ geometry, properties: { id, name, color, facts } }) => ({
      id,
      label: name,
      color,
      area: Math.round(area(polygon(geometry.coordinates)) / 4046.86),
      geometry: `POLYGON (${geometry.coordinates.map(ring => `(${ring.map(at => at.join(' ')).join(', ')})`).join(', ')})`,
      fields: Object.entries(facts).map(([label, value]) => ({
        name: label.toLowerCase().replaceAll(' ', '_'),
        label,
        value,
        display_value: value,
      })),
    }))
}
