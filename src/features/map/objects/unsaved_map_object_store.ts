import * as z from 'zod/mini'
import { AppLogger } from '../../../diagnostics/app_logger'
import { unsavedMapObjectTableName } from '../../../domain/map/unsaved_map_work'
import { provideWhileSignedIn } from '../../../kernel/scope'
import { createLenientListSchema, createOptionalSchema, parseObjectWithSchema } from '../../../models/json_schemas'
import { MapShape, type MapShapeSubtype } from '../../../models/map_objects/map_shape'
import { MarkerModel, MarkerWeapon } from '../../../models/map_objects/marker_model'
import { MarkerImageModel } from '../../../models/map_objects/marker_photo_model'
import { markerTypes } from '../../../models/map_objects/marker_types'
import { MarkerWeatherInfoModel } from '../../../models/weather/marker_weather_info_model'
import { KeyValueStore } from '../../../storage/key_value_store'
import { serializeMapShapeForStorage, serializeMarkerForStorage } from './data/stored_objects'
import { type MapDrawingType, mapDrawingTypes, savableMapShapeTypes, type UnsavedMapShape } from './map_shape_form_bloc'
import { createMarkerPhotoFromServerImage, type MarkerPhoto } from './marker_draft'
import { markerPlacementMethods, type UnsavedMarker } from './marker_form_bloc'

/** A line, an area or a measurement that isn't finished. */
export interface UnsavedDrawing {
  readonly drawing: MapDrawingType
  readonly points: readonly z.infer<typeof Point>[]
  readonly isClosed: boolean
}

/** Unsaved work on the map: a drawing, or the form of a marker, line or area. */
export type UnsavedMapObject =
  | ({ readonly kind: 'marker' } & UnsavedMarker)
  | ({ readonly kind: 'tool' } & UnsavedMapShape)
  | ({ readonly kind: 'drawing' } & UnsavedDrawing)

const Point = z.object({ lat: z.number(), lon: z.number() })

const colors = { color: z.string(), fillColor: z.string(), fillOpacity: z.number() }

const MarkerRecord = z.object({
  kind: z.literal('marker'),
  source: createOptionalSchema(z.enum(markerPlacementMethods)),
  former: createOptionalSchema(MarkerModel),
  draft: z.object({
    ...colors,
    name: z.string(),
    type: z.enum(markerTypes),
    subtype: z.string(),
    lat: z.string(),
    lon: z.string(),
    story: z.string(),
    observedAt: z.string(),
    estimatedAge: z.string(),
    weight: z.string(),
    quantity: z.string(),
    weapon: MarkerWeapon.optional,
    weather: createOptionalSchema(MarkerWeatherInfoModel),
    rain: z.object({ start: z.string(), end: z.string() }),
    photos: z.array(z.object({ key: z.string(), image: createOptionalSchema(MarkerImageModel) })),
  }),
  attempts: createLenientListSchema(MarkerModel, 'marker that was sent'),
})

const ToolRecord = z.object({
  kind: z.literal('tool'),
  source: z.union([z.object({ shape: z.array(z.array(Point)), drawing: z.enum(savableMapShapeTypes) }), MapShape]),
  draft: z.object({
    ...colors,
    name: z.string(),
    story: z.string(),
    observedAt: z.string(),
    subtype: z.pipe(
      z.string(),
      z.transform(subtype => subtype as MapShapeSubtype),
    ),
  }),
  attempts: createLenientListSchema(MapShape, 'map tool that was sent'),
})

const DrawingRecord = z.object({
  kind: z.literal('drawing'),
  drawing: z.enum(mapDrawingTypes),
  points: z.array(Point),
  isClosed: z.boolean(),
})

const WorkRecord = z.discriminatedUnion('kind', [MarkerRecord, ToolRecord, DrawingRecord])

const workKey = 'work'

/**
 * Stores the user's unsaved work on the map. Otherwise, it would be lost if the phone closed the app in the
 * background, for example while the user takes a photo.
 */
export class UnsavedMapObjectStore {
  static readonly provided = provideWhileSignedIn(get => new UnsavedMapObjectStore(get(KeyValueStore)))

  #lastWrite = Promise.resolve()
  #isEmpty = false
  readonly #storedPhotos = new Set<string>()

  constructor(private readonly keyValueStore: Pick<KeyValueStore, 'get' | 'put' | 'clearBox'>) {}

  async load(): Promise<UnsavedMapObject | undefined> {
    const record = await this.keyValueStore.get(unsavedMapObjectTableName, workKey).catch(() => undefined)
    this.#isEmpty = record === undefined
    const work = record && parseObjectWithSchema(WorkRecord, record, 'stored work on the map')?.data
    if (work?.kind !== 'marker') return work
    const { draft, source, former, attempts } = work
    const photos = await Promise.all(draft.photos.map(photo => this.#loadPhoto(photo)))
    const { weapon, weather } = draft
    return { kind: 'marker', source, former, attempts, draft: { ...draft, weapon, weather, photos: photos.flat() } }
  }

  /**
   * Replaces the stored work, or deletes it if `work` is undefined. Each call waits for the one before. Otherwise, a
   * slow write could end after the work was deleted, and store it again.
   */
  save(work: UnsavedMapObject | undefined): Promise<void> {
    this.#lastWrite = this.#lastWrite.then(() => this.#write(work))
    return this.#lastWrite
  }

  async #write(work: UnsavedMapObject | undefined): Promise<void> {
    try {
      if (work) {
        this.#isEmpty = false
        if (work.kind === 'marker') for (const photo of work.draft.photos) await this.#storePhoto(photo)
        await this.keyValueStore.put(unsavedMapObjectTableName, workKey, toRecord(work))
      } else if (!this.#isEmpty) {
        this.#isEmpty = true
        this.#storedPhotos.clear()
        await this.keyValueStore.clearBox(unsavedMapObjectTableName)
      }
    } catch (error) {
      AppLogger.d(`Unsaved work on the map can't be stored: ${error}`)
    }
  }

  /** Stores the content of a photo, since the app can't read the file again after a restart. */
  async #storePhoto({ key, file }: MarkerPhoto): Promise<void> {
    if (!file || this.#storedPhotos.has(key)) return
    this.#storedPhotos.add(key)
    try {
      await this.keyValueStore.put(unsavedMapObjectTableName, key, { name: file.name, data: await toDataUrl(file) })
    } catch (error) {
      // Only this photo is lost: the rest of the form is still stored.
      AppLogger.d(`A photo of a marker can't be stored: ${error}`)
    }
  }

  /** Restores a photo. Returns an empty array if it's lost. */
  async #loadPhoto({ key, image }: Pick<MarkerPhoto, 'key' | 'image'>): Promise<readonly MarkerPhoto[]> {
    try {
      const record = await this.keyValueStore.get(unsavedMapObjectTableName, key)
      if (typeof record?.data === 'string') {
        const content = await (await fetch(record.data)).blob()
        this.#storedPhotos.add(key)
        return [{ key, url: '', file: new File([content], String(record.name), { type: content.type }), image }]
      }
    } catch (error) {
      AppLogger.d(`A stored photo of a marker can't be loaded: ${error}`)
    }
    return image ? [{ ...createMarkerPhotoFromServerImage(image), key }] : []
  }
}

function toRecord(work: UnsavedMapObject): Readonly<Record<string, unknown>> {
  if (work.kind === 'drawing') return { ...work }
  if (work.kind === 'tool') {
    const { source, attempts } = work
    return {
      ...work,
      source: 'drawing' in source ? source : serializeMapShapeForStorage(source),
      attempts: attempts.map(serializeMapShapeForStorage),
    }
  }
  const { former, draft, attempts } = work
  const photos = draft.photos.map(({ key, image }) => ({ key, image }))
  return {
    ...work,
    former: former && serializeMarkerForStorage(former),
    draft: { ...draft, photos },
    attempts: attempts.map(serializeMarkerForStorage),
  }
}

/**
 * Converts a photo to a data URL. Uses `FileReader`, which doesn't block the page during the conversion of large files.
 */
const toDataUrl = (file: File): Promise<string> =>
  new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result))
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(file)
  })
