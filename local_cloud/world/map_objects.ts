/*
 * Keeps the map objects of each user in memory, in one list per owner that is filled with examples
 * when it is first read. Adding an object goes through the same lookup, so the examples are in the
 * list before the new object. Objects and photos draw their ids from one counter, and markers
 * refer to photos by id. The lists that callers get are the stored ones, so changes to them take
 * effect directly.
 */
import type { Cloud } from '../cloud'
import { ownState } from '../family'
import { dayMs } from './clock'
import { devicesOf } from './device'
import { pathOf } from './media_json'
import type { User } from './user'

type Json = Readonly<Record<string, unknown>>

export interface MapObject {
  id: string
  readonly kind: 'marker' | 'tool'
  readonly createdAt: number
  isShared: boolean
  json: Json
}

interface Photo {
  /**
   * Used as the file name, with the extension included, as in the examples below.
   */
  readonly name: string
  /** The photo itself if the user has uploaded it, or the path of a photo from one of the cameras. */
  readonly source: { readonly bytes: Buffer; readonly type: string } | { readonly path: string }
}

/** The markers, lines and areas of all users. Every change gives an object a new id. */
export class MapObjects {
  readonly photos = new Map<string, Photo>()
  readonly #byOwner = new Map<number, MapObject[]>()
  #lastId = 1000

  constructor(private readonly cloud: Cloud) {}

  nextId(kind: MapObject['kind']): string {
    // The counter is raised before use, so the first number is 1001. It is shared by all users and
    // kinds, so no number is given out twice.
    return `${kind === 'tool' ? 'MapTools' : 'Markers'}_${++this.#lastId}`
  }

  addPhoto(photo: Photo): string {
    const id = `photo-${++this.#lastId}`
    this.photos.set(id, photo)
    return id
  }

  /** Returns the objects of a user. Creates examples on the first call. */
  of(user: Pick<User, 'id'>): MapObject[] {
    const existing = this.#byOwner.get(user.id)
    // An empty array also counts as existing. A user who started without examples therefore
    // doesn't get them on a later call.
    if (existing) return existing
    const examples = this.#createExamples(user)
    this.#byOwner.set(user.id, examples)
    return examples
  }

  /** Returns an object that its owner has shared by a link. */
  shared(id: string | undefined): MapObject | undefined {
    // Searches only lists that were already created. An undefined id matches nothing, as every
    // object has a string id.
    return [...this.#byOwner.values()].flat().find(object => object.id === id && object.isShared)
  }

  add(user: Pick<User, 'id'>, kind: MapObject['kind'], json: Json, createdAt = Date.now()): MapObject {
    // The id is taken before the list is read. On a user's first call, the new object thus has a
    // lower number than the examples, although it comes after them in the list.
    const object: MapObject = { id: this.nextId(kind), kind, createdAt, isShared: false, json }
    this.of(user).push(object)
    return object
  }

  /** Creates example markers, lines and areas around the user's first device. New users get none. */
  #createExamples({ id }: Pick<User, 'id'>): MapObject[] {
    const { world } = this.cloud
    const user = [...world.users.values()].find(each => each.id === id)
    const isNew = !user || Date.now() - user.registeredAt < dayMs
    const [home] = isNew ? [] : devicesOf(user, world.devices)
    if (!home) return []
    // Turns meters east and north of the device into degrees. The divisor for longitude fits
    // latitudes near the ranch's, as a degree of longitude gets shorter towards the poles. For
    // example, 420 meters south is about 0.0038 degrees less latitude. Longitude comes first, as
    // WKT expects x before y.
    const at = (east: number, north: number) =>
      [home.longitude + east / 91_500, home.latitude + north / 111_325] as const
    // The given json is spread last, so it overrides the defaults. A tool thus has a fill opacity
    // of 0.5 instead of 1.
    const object = (kind: MapObject['kind'], daysAgo: number, json: Json): MapObject => ({
      id: this.nextId(kind),
      kind,
      createdAt: Date.now() - daysAgo * dayMs,
      isShared: false,
      json: { fillColor: 'ffffffff', fillOpacity: 1, weatherInfo: null, rainStationInfo: null, ...json },
    })
    const marker = (
      name: string,
      category: string,
      color: string,
      place: readonly [number, number],
      daysAgo: number,
      info = {},
    ) =>
      object('marker', daysAgo, {
        name,
        category,
        color,
        longitude: place[0],
        latitude: place[1],
        advancedInfo: { observedDate: dateTimeDaysAgo(daysAgo), story: '', imageInfo: [], ...info },
      })
    // Joins points into WKT coordinates: a space within a point, a comma between points.
    const shape = (points: readonly (readonly [number, number])[]) => points.map(point => point.join(' ')).join(', ')
    const tool = (name: string, category: string, wkt: string, daysAgo: number, more = {}) =>
      object('tool', daysAgo, {
        name,
        category,
        shape: wkt,
        color: 'ffeb3843',
        fillOpacity: 0.5,
        size: 1,
        mapToolCategory: 'Other',
        soilsList: null,
        advancedInfo: { observedDate: dateTimeDaysAgo(daysAgo), story: '', imageInfo: [] },
        ...more,
      })
    // Takes up to two photos of the first device and stores only their paths. Without any photos,
    // the list is empty and the marker has no images.
    const photos = world.media
      .filter(({ device, type }) => device === home && type === 'CameraPhoto')
      .slice(0, 2)
      .map(media => this.addPhoto({ name: `${media.guid}.jpg`, source: { path: pathOf(media, 'image') } }))
    // The first point is repeated at the end, because a WKT polygon ring must be closed.
    const field = [at(120, -420), at(420, -420), at(430, -640), at(130, -620), at(120, -420)]
    return [
      marker('North stand', 'Stands_HangOnStand', 'ffff1be9', at(-260, 320), 210, { story: 'Only with a south wind.' }),
      marker('Ten-pointer', 'Harvests_BigGame_Buck', 'ffff621b', at(180, 260), 48, {
        story: 'Came up from the creek at first light.',
        estimatedAge: 5,
        weight: 186,
        weaponUsed: 'Bow',
        imageInfo: photos,
      }),
      marker('Two does', 'Sightings_BigGame_Doe', 'ff1b77ff', at(40, 420), 12, { quantity: 2 }),
      marker('Creek gate', 'PropertyAttributes_Gate', 'ff77ff1b', at(-420, -120), 300),
      marker('Old roost', 'Turkey_RoostedGobbler', 'ffffcd1b', at(330, 60), 90),
      marker('Rain on the ridge', 'Weather_RainStation', 'fffff61b', at(-120, -330), 60),
      tool(
        'Fence line',
        'MapTools_Line_Fence',
        `LINESTRING (${shape([at(-500, -40), at(-350, 90), at(-180, 120)])})`,
        250,
      ),
      tool('Clover plot', 'MapTools_Area_FoodPlot', `POLYGON ((${shape(field)}))`, 120),
      tool(
        'Way to the north stand',
        'MapTools_Line_Path',
        `LINESTRING (${shape([at(0, -80), at(-70, 60), at(-160, 170), at(-250, 310)])})`,
        30,
        {
          mapToolCategory: 'TrackPath',
          color: 'ff16a4f4',
        },
      ),
    ]
  }
}

/**
 * Keeps the first 19 characters, which drops the milliseconds and the Z. The result is still in
 * UTC, but no longer says so.
 */
const dateTimeDaysAgo = (daysAgo: number) => new Date(Date.now() - daysAgo * dayMs).toISOString().slice(0, 19)

export const mapObjectsOf = ownState(cloud => new MapObjects(cloud))
