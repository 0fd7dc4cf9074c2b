import { featureCollection, intersect, polygon } from '@turf/turf'
import { type Call, type Family, forUsers, ok, Refusal, type UserCall } from '../family'
import { devicesOf } from '../world/device'
import { type MapObject, mapObjectsOf } from '../world/map_objects'
import { linksFor } from './gallery'

const base = '/api/v1/marker-management'
type Json = Record<string, unknown>

const capitalize = (name: string) => name.charAt(0).toUpperCase() + name.slice(1)

const markerCategories: Readonly<Record<string, readonly string[]>> = {
  Custom: ['Custom1'],
  Harvests: [
    ...['Bear', 'Buck', 'BullElk', 'CowElk', 'Doe', 'Moose', 'Pronghorn'].map(kind => `BigGame_${kind}`),
    ...['Coyote', 'Fox', 'Hog', 'Raccoon'].map(kind => `PredatorsAndSmallGame_${kind}`),
    ...['Ducks', 'Geese', 'Pheasant', 'Turkey'].map(kind => `WaterfowlAndUplandBirds_${kind}`),
  ],
  Sightings: [...['Bear', 'Buck', 'Doe', 'Moose'].map(kind => `BigGame_${kind}`), 'PredatorsAndSmallGame_Coyote'],
  PropertyAttributes: ['ClubCamp', 'Gate', 'Hazard', 'Parking', 'Structure', 'TravelObstacle'],
  Weather: ['WeatherStation', 'RainStation'],
  TrailCams: ['Standard', 'CellularCam', '360TrailCam'],
  Stands: ['ClimberStand', 'GroundBlind', 'HangOnStand', 'LeanerTripodStand', 'SaddieTreeStand'],
  Turkey: ['DustingArea', 'Feathers', 'GobbleHeard', 'RoostedGobbler', 'StruttingArea', 'Tracks'],
  Other: ['AgricultureField', 'BaitPile', 'Feeder', 'FoodSource', 'MineralLocation', 'Trap'],
}
const drawingCategories = {
  Line: ['Road', 'Path', 'Trail', 'Fence', 'Other'],
  Area: ['Boundary', 'FoodPlot', 'ParcelInfo', 'Sanctuary', 'Water', 'Other'],
}
const displayNameOf = (id: string) =>
  capitalize((id.split('_').at(-1) ?? '').replace(/(?<=[a-z])(?=[A-Z])/g, ' ').toLowerCase())
const entry = (category: string, parentCategory: string | null) => ({
  category,
  parentCategory,
  displayName: displayNameOf(category),
})

const categories = [
  entry('All', null),
  ...Object.entries(markerCategories).flatMap(([kind, subcategories]) => [
    entry(kind, null),
    ...subcategories.map(each => entry(`${kind}_${each}`, kind)),
  ]),
  { ...entry('MapTools', null), displayName: 'Lines and areas' },
  ...Object.entries(drawingCategories).flatMap(([kind, subcategories]) => [
    { ...entry(`MapTools_${kind}`, 'MapTools'), displayName: `${kind}s` },
    ...subcategories.map(each => entry(`MapTools_${kind}_${each}`, `MapTools_${kind}`)),
  ]),
]

/** Returns the map objects of all users. Like the real server, refuses users without devices. */
function objectsFor(call: UserCall) {
  if (devicesOf(call.user, call.cloud.world.devices).length === 0) {
    throw new Refusal(403, 'NotAllowedForUserSubscription')
  }
  return mapObjectsOf(call)
}

function find(call: UserCall, id = call.values.id): MapObject {
  const ownerId = Number(call.query.get('ownerId') ?? call.user.id)
  const found = objectsFor(call)
    .of({ id: ownerId })
    .find(object => object.id === id)
  if (!found || (ownerId !== call.user.id && !found.isShared)) throw new Refusal(404)
  return found
}

const imagesIn = ({ advancedInfo }: Json) => ((advancedInfo as Json | null)?.imageInfo ?? []) as readonly string[]

function imageToJson(call: UserCall, imageId: string) {
  const photo = mapObjectsOf(call).photos.get(imageId)
  if (!photo) return []
  const link = linksFor(call, false)('path' in photo.source ? photo.source.path : `marker-photos/${imageId}`)
  return [
    {
      imageId,
      awsKey: `markers/${imageId}`,
      fileName: photo.name,
      thumbnailPreSignedURL: link,
      imagePreSignedURL: link,
    },
  ]
}

/** Adds "Z" to the local times in an object's JSON, like the real server, although they aren't in UTC. */
const withZones = (json: Json): Json =>
  JSON.parse(JSON.stringify(json).replace(/(?<="(observed|start|end)Date":"[\d-]+T[\d:.]+)(?=")/g, 'Z'))

function toDetails(call: UserCall, { id, json }: MapObject) {
  const { advancedInfo, ...rest } = withZones(json)
  const imageInfo = imagesIn(json).flatMap(image => imageToJson(call, image))
  return { ...rest, markerId: id, advancedInfo: advancedInfo && { ...advancedInfo, imageInfo } }
}

const toListItem = ({ id, json: { weatherInfo, rainStationInfo, soilsList, size, ...json } }: MapObject) => ({
  ...withZones(json),
  markerId: id,
})

function matchesFilter({ json, createdAt }: MapObject, { Categories, DateFrom, DateTo }: FilterBody): boolean {
  const category = String(json.category).toLowerCase()
  const isInCategories = Categories.some(each => {
    const name = each.toLowerCase()
    return name === 'all' || category === name || category.startsWith(`${name}_`)
  })
  return (
    (isInCategories || Categories.length === 0) &&
    (!DateFrom || createdAt >= Date.parse(DateFrom)) &&
    (!DateTo || createdAt <= Date.parse(DateTo))
  )
}

interface FilterBody {
  readonly Categories: readonly string[]
  readonly DateFrom: string | null
  readonly DateTo: string | null
}

/** Changes an object. Like the real server, this gives it a new id. */
function change(call: UserCall) {
  const object = find(call)
  object.json = { ...object.json, ...(call.body as Json) }
  object.id = mapObjectsOf(call).nextId(object.kind)
  return ok({ markerId: object.id })
}

function create(call: UserCall, kind: MapObject['kind']) {
  const { markerId, ...json } = call.body as Json
  return ok(toDetails(call, objectsFor(call).add(call.user, kind, json)))
}

async function upload(call: UserCall) {
  const objects = mapObjectsOf(call)
  const form = await new Response(call.body as Buffer<ArrayBuffer>, {
    headers: { 'Content-Type': call.headers['content-type'] ?? '' },
  }).formData()
  if (form.has('SharedMarkerId')) {
    const copies = form.getAll('ImageInfo').flatMap(id => {
      const photo = objects.photos.get(String(id))
      return photo ? imageToJson(call, objects.addPhoto(photo)) : []
    })
    return ok(copies)
  }
  const files = form.getAll('Files').filter(file => file instanceof File)
  const ids = await Promise.all(
    files.map(async file => {
      const bytes = Buffer.from(await file.arrayBuffer())
      return objects.addPhoto({ name: file.name, source: { bytes, type: file.type } })
    }),
  )
  return ok(ids.flatMap(id => imageToJson(call, id)))
}

const soilNames = [
  ['Carnasaw-Clebit complex, 20 to 40 percent slopes', 'a0522d', 'Well drained'],
  ['Kenn-Ceda complex, frequently flooded', '6b8e23', 'Moderately well drained'],
  ['Sherless fine sandy loam, 3 to 8 percent slopes', 'deb887', 'Well drained'],
] as const

/** Divides an area into three strips from west to east, each with a different soil. */
function soilsOf({ json }: MapObject) {
  const ring = [...String(json.shape).matchAll(/(-?[\d.]+) (-?[\d.]+)/g)].map(([, lon, lat]) => [
    Number(lon),
    Number(lat),
  ])
  const [west = 0, east = 0] = [Math.min(...ring.map(([lon = 0]) => lon)), Math.max(...ring.map(([lon = 0]) => lon))]
  const width = (east - west) / soilNames.length
  const soils = soilNames.flatMap(([muName, color, drainage], index) => {
    const [from, to] = [west + index * width, west + (index + 1) * width]
    const strip = polygon([
      [
        [from, -90],
        [to, -90],
        [to, 90],
        [from, 90],
        [from, -90],
      ],
    ])
    const part = intersect(featureCollection([polygon([ring]), strip]))
    if (part?.geometry.type !== 'Polygon') return []
    const wkt = `POLYGON (${part.geometry.coordinates.map(each => `(${each.map(point => point.join(' ')).join(', ')})`).join(', ')})`
    return {
      orderNumber: index + 1,
      soilOrder: 'Ultisols',
      label: `S${index + 1}`,
      area: 5.2 - index,
      percentArea: 100 / soilNames.length,
      muName,
      floodingFrequency: index === 1 ? 'Frequent' : 'None',
      availableWaterStorage: String(12.345 + index),
      bedrockDepth: '81 cm',
      waterTableDepth: index === 1 ? '60 cm' : 'Deeper than 200 cm',
      waterTableDepthAprJun: index === 1 ? '45 cm' : 'Deeper than 200 cm',
      hydricClassification: `${index * 5}%`,
      farmlandClass: 'Not prime farmland',
      drainageClassDominantCondition: drainage,
      drainageClassWettestComponent: 'Poorly drained',
      color,
      wkt,
    }
  })
  return { lastUpdated: '2024-09-10T00:00:00', soils }
}

const userWithEmail = ({ cloud }: Call, email: string | undefined) => {
  const user = cloud.world.users.get(email ?? '')
  if (!user) throw new Refusal(404, 'NotFound')
  return user
}

const control: Family = {
  /** Adds markers to a user's map, as in {"email": "hannah@example.com", "count": 2000}. */
  'POST /control/markers': call => {
    const { email, count } = call.body as { email: string; count: number }
    const user = userWithEmail(call, email)
    const objects = mapObjectsOf(call)
    const [first] = objects.of(user)
    const { longitude = 0, latitude = 0 } = (first?.json ?? {}) as { longitude?: number; latitude?: number }
    const variants = [
      ['Harvests_BigGame_Buck', 'ffff621b'],
      ['Sightings_BigGame_Doe', 'ff1b77ff'],
      ['Stands_GroundBlind', 'ffff1be9'],
      ['Turkey_Tracks', 'ffffcd1b'],
      ['Other_BaitPile', 'ff1bff88'],
    ] as const
    for (let at = 0; at < count; at++) {
      const [category, color] = variants[at % variants.length] ?? variants[0]
      const [angle, distance] = [at * 2.4, 0.0006 * Math.sqrt(at)]
      objects.add(user, 'marker', {
        name: `Marker ${at + 1}`,
        category,
        color,
        fillColor: 'ffffffff',
        fillOpacity: 1,
        longitude: longitude + distance * Math.cos(angle),
        latitude: latitude + distance * Math.sin(angle),
        advancedInfo: null,
      })
    }
    return ok()
  },
  'GET /control/markers/:email': call =>
    ok(mapObjectsOf(call).of(userWithEmail(call, call.values.email)).map(toListItem)),
}

export default {
  ...control,
  ...forUsers({
    [`GET ${base}/categories`]: () => ok(categories),
    [`GET ${base}/stat`]: call => {
      const [oldest] = mapObjectsOf(call)
        .of(call.user)
        .toSorted((a, b) => a.createdAt - b.createdAt)
      const created = oldest && { markerId: oldest.id, createdDateTime: new Date(oldest.createdAt).toISOString() }
      return ok({ oldestMarker: created ?? null })
    },
    [`POST ${base}/category/filter`]: call => {
      const matching = objectsFor(call)
        .of(call.user)
        .filter(object => matchesFilter(object, call.body as FilterBody))
      const listed = (kind: MapObject['kind']) => matching.filter(object => object.kind === kind).map(toListItem)
      return ok({ markers: listed('marker'), mapTools: listed('tool') })
    },
    [`POST ${base}/marker`]: call => create(call, 'marker'),
    [`GET ${base}/marker/:id`]: call => ok(toDetails(call, find(call))),
    [`PATCH ${base}/marker/:id`]: change,
    [`DELETE ${base}/marker/:id`]: call => {
      const all = mapObjectsOf(call).of(call.user)
      all.splice(all.indexOf(find(call)), 1)
      return ok()
    },
    [`POST ${base}/share/:id`]: call => {
      find(call).isShared = true
      return ok()
    },
    [`POST ${base}/upload-images`]: upload,
    [`POST ${base}/maptool`]: call => create(call, 'tool'),
    [`GET ${base}/maptool/:id`]: call => ok(toDetails(call, find(call))),
    [`PATCH ${base}/maptool/:id`]: change,
    [`POST ${base}/maptool/soildata/:number`]: call => {
      const { number = '' } = call.values
      if (!/^\d+$/.test(number)) throw new Refusal(400, 'InvalidValue')
      const id = `MapTools_${number}`
      return ok(soilsOf(mapObjectsOf(call).shared(id) ?? find(call, id)))
    },
  }),
} satisfies Family
