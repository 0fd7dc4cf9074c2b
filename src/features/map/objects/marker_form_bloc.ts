import { BehaviorSubject, debounceTime, distinctUntilChanged, map, skip } from 'rxjs'
import { uploadMarkerImage } from '../../../cloud/api_calls/map_markers_lines_and_areas'
import type { CloudProvider } from '../../../cloud/cloud_provider'
import { AppLogger } from '../../../diagnostics/app_logger'
import { DisposableResources } from '../../../kernel/disposables'
import { AppFailure } from '../../../kernel/failure'
import { ServerData } from '../../../kernel/server_data'
import type { ObservableValue } from '../../../kernel/state'
import { isSameAs, type LocationCoordinates } from '../../../models/location_coordinates'
import { getMarkerCoordinates, type MarkerModel } from '../../../models/map_objects/marker_model'
import type { MarkerType } from '../../../models/map_objects/marker_types'
import { markerTypeColors } from '../../../models/map_objects/marker_types'
import { createMarkerWeatherInfo } from '../../../models/weather/marker_weather_info_model'
import { waitForResultOrTimeout } from '../../../utils/wait_for_result_or_timeout'
import type { WeatherUseCase } from '../weather/data/weather_use_case'
import { AbortableTask } from './abortable_task'
import type { MapObjectsUseCase } from './data/map_objects_use_case'
import {
  createDraftFromSavedMarker,
  createMarkerDraft,
  createMarkerFromDraft,
  formatMarkerDraftCoordinates,
  getVisibleMarkerFormFields,
  isSameMarkerDraft,
  type MarkerDraft,
  maxMarkerPhotos,
  parseMarkerDraftCoordinates,
} from './marker_draft'
import { mergeMarkerEdits } from './merge_marker_edits'

/** How the user has chosen a marker's location: their own position, typed coordinates, or a point on the map. */
export const markerPlacementMethods = ['mylocation', 'coordinate', 'map'] as const
export type MarkerPlacementMethod = (typeof markerPlacementMethods)[number]

interface MarkerFormState {
  readonly draft: MarkerDraft
  /** The marker as the server has it. Undefined for a new one. */
  readonly savedMarker: MarkerModel | undefined
  /** Upload progress of the photos. */
  readonly sending?: { readonly photo: number; readonly of: number } | undefined
}

/** The data of a form that is stored on the phone. It's used to restore the form if the app was closed. */
export interface UnsavedMarker {
  readonly source: MarkerPlacementMethod | undefined
  readonly former: MarkerModel | undefined
  readonly draft: MarkerDraft
  /**
   * Versions of the marker that were sent to the server without a clear response. The server may have saved one of
   * them, so the next save checks this first.
   */
  readonly attempts: readonly MarkerModel[]
}

interface MarkerSaveResult {
  readonly marker: MarkerModel
  readonly newPhotos: number
  readonly failedPhotos: number
  /** False if the user has changed something during the request. This change isn't saved yet. */
  readonly isEverythingSaved: boolean
}

interface MarkerFormDependencies {
  readonly cloud: Pick<CloudProvider, 'send'>
  readonly markers: Pick<MapObjectsUseCase['markers'], 'create' | 'update' | 'delete' | 'findNewerVersion'>
  readonly weather: Pick<WeatherUseCase, 'getConditions'>
  /** Stores the current state of the form on the phone. */
  readonly storeWork?: () => Promise<unknown>
}

const typingDebounceMs = 1000
/** Saving waits at most this long for the weather. */
const weatherTimeoutMs = 8000

/**
 * State of the form for a new or saved marker. Keeps the user's input until the server has saved it, even if the map
 * page closes.
 */
export class MarkerFormBloc {
  readonly #state: BehaviorSubject<MarkerFormState>
  readonly state: ObservableValue<MarkerFormState>
  readonly #disposables = new DisposableResources()
  /** The draft as it was when the form was opened or last saved. */
  #baseDraft: MarkerDraft
  readonly #saving = new AbortableTask(signal => this.#save(signal).finally(() => this.#set({ sending: undefined })))
  /** The promise of the save that is running. Undefined if there is none. */
  readonly saving: ObservableValue<Promise<MarkerSaveResult> | undefined> = this.#saving.running
  #attempts: readonly MarkerModel[] = []
  /** How the location was chosen. Undefined for a saved marker until the user moves it. */
  #source: MarkerPlacementMethod | undefined
  /**
   * Place and time for which the draft's weather was loaded. The weather is only loaded again if the place or the time
   * changes.
   */
  #weatherMoment: string | undefined
  /** Loads the weather at the marker's place and time into the draft. */
  readonly weather = new ServerData<void>(signal => this.#loadWeather(signal), {
    freshForMs: Number.POSITIVE_INFINITY,
  })

  constructor(
    private readonly services: MarkerFormDependencies,
    private readonly original: MarkerModel | undefined,
    source: MarkerPlacementMethod | undefined,
    place?: LocationCoordinates,
  ) {
    this.#source = source
    const savedMarker = original
    const draft = savedMarker ? createDraftFromSavedMarker(savedMarker) : createMarkerDraft(place)
    this.#baseDraft = draft
    this.#weatherMoment = savedMarker?.weatherInfo && momentOf(draft)
    this.#state = new BehaviorSubject<MarkerFormState>({ draft, savedMarker })
    this.state = this.#state
    const moments = this.#state.pipe(
      map(({ draft }) => `${draft.type} ${momentOf(draft)}`),
      distinctUntilChanged(),
      skip(1),
    )
    this.#disposables.add(this.weather)
    // Nothing has to be loaded until the user changes the place or the time.
    this.weather.set()
    this.#disposables.add(moments.subscribe(() => this.weather.outdate()))
    this.#disposables.add(moments.pipe(debounceTime(typingDebounceMs)).subscribe(() => void this.weather.load()))
  }

  get source(): MarkerPlacementMethod | undefined {
    return this.#source
  }

  get draft(): MarkerDraft {
    return this.#state.value.draft
  }

  get unsaved(): UnsavedMarker {
    const { savedMarker, draft } = this.#state.value
    return { source: this.source, former: savedMarker, draft, attempts: this.#attempts }
  }

  restore({ draft, attempts }: UnsavedMarker): void {
    this.#attempts = attempts
    this.#weatherMoment = draft.weather && momentOf(draft)
    const photos = draft.photos.map(photo => (photo.file ? { ...photo, url: this.#urlOf(photo.file) } : photo))
    this.change({ ...draft, photos })
  }

  /** Whether the marker was saved at another location than before. */
  get hasMoved(): boolean {
    const { savedMarker } = this.#state.value
    const [before, now] = [this.original, savedMarker].map(marker => marker && getMarkerCoordinates(marker))
    return before !== undefined && now !== undefined && !isSameAs(before, now, 6)
  }

  /** Whether the user would lose something if the form closed. */
  get hasChanges(): boolean {
    const { draft, savedMarker } = this.#state.value
    if (savedMarker) return !isSameMarkerDraft(draft, this.#baseDraft)
    // For a new marker, the time doesn't count as a change. The location only counts if the user has typed its
    // coordinates.
    const { lat, lon, observedAt } = this.#baseDraft
    const place = this.source === 'coordinate' ? {} : { lat, lon }
    return !isSameMarkerDraft({ ...draft, ...place, observedAt }, this.#baseDraft)
  }

  /** Whether the server may have saved the marker although the app got no clear response. */
  get mayBeSaved(): boolean {
    return this.#attempts.length > 0
  }

  get canSave(): boolean {
    const { draft, savedMarker } = this.#state.value
    return parseMarkerDraftCoordinates(draft) !== undefined && (savedMarker ? this.hasChanges : draft.subtype !== '')
  }

  change(fields: Partial<MarkerDraft>): void {
    this.#set({ draft: { ...this.draft, ...fields } })
  }

  /** Moves the marker to `place`. If that's undefined, the user types the coordinates in the form instead. */
  moveTo(place: LocationCoordinates | undefined, source = this.#source): void {
    this.#source = source
    this.change(place ? formatMarkerDraftCoordinates(place) : {})
  }

  choose(type: MarkerType, subtype: string): void {
    this.change({ type, subtype, ...(type !== this.draft.type && { color: markerTypeColors[type] }) })
  }

  addPhotos(files: readonly File[]): void {
    const freeSlots = maxMarkerPhotos - this.draft.photos.length
    const added = files.slice(0, Math.max(0, freeSlots)).map(file => {
      const url = this.#urlOf(file)
      return { key: url, url, file }
    })
    this.change({ photos: [...this.draft.photos, ...added] })
  }

  #urlOf(photo: File): string {
    const url = URL.createObjectURL(photo)
    this.#disposables.add(() => URL.revokeObjectURL(url))
    return url
  }

  removePhoto(key: string): void {
    this.change({ photos: this.draft.photos.filter(photo => photo.key !== key) })
  }

  /**
   * Uploads the photos, then saves the marker. If a photo can't be uploaded, a new marker isn't saved. A marker that
   * already exists is saved without that photo, which stays in the form. If saving fails, the form keeps all entries,
   * and the next save doesn't upload the same photos again. Calls during a save return the promise of that save.
   */
  save(): Promise<MarkerSaveResult> {
    return this.#saving.run()
  }

  /** Aborts the save. All entries and uploaded photos stay in the form. */
  stopSaving(): void {
    this.#saving.stop()
  }

  async #save(signal: AbortSignal): Promise<MarkerSaveResult> {
    const { savedMarker } = this.#state.value
    const pendingPhotos = this.draft.photos.filter(({ image }) => !image)
    let failure: unknown
    for (const [at, { key, file }] of pendingPhotos.entries()) {
      if (!file) continue
      this.#set({ sending: { photo: at + 1, of: pendingPhotos.length } })
      try {
        const [image] = await this.services.cloud.send(uploadMarkerImage(file, savedMarker?.markerId), { signal })
        if (!image) throw new AppFailure('unreadable', 'The response to a photo upload is empty')
        this.change({ photos: this.draft.photos.map(photo => (photo.key === key ? { ...photo, image } : photo)) })
      } catch (error) {
        AppLogger.d(`Error uploading images: ${error}`)
        failure = error
        // Doesn't try the other photos: without a connection, each upload would take minutes to fail.
        const { isConnectionFailure, kind } = AppFailure.from(error)
        if (isConnectionFailure || kind === 'cancelled' || signal.aborted) break
      }
    }
    this.#set({ sending: undefined })
    if (signal.aborted) throw new AppFailure('cancelled', 'The user has stopped saving')
    if (failure && !savedMarker) throw new MarkerPhotoUploadError(failure)
    await this.#waitForWeather()
    const sent = this.draft
    const place = parseMarkerDraftCoordinates(sent)
    if (!place) throw new AppFailure('unexpected', 'A marker without a place')
    const marker = createMarkerFromDraft(sent, place, savedMarker)
    const { markers } = this.services
    const attempts = this.#attempts
    // Stores what is about to be sent. If the app is closed during the request, the next save can then check whether
    // the server has saved the marker.
    this.#attempts = [...attempts, marker]
    this.#set({})
    await this.services.storeWork?.()
    const sending = savedMarker ? markers.update(marker, attempts, signal) : markers.create(marker, attempts, signal)
    const saved = await sending.catch(async error => {
      const failure = AppFailure.from(error)
      if (!isSaveOutcomeUnknown(failure)) this.#attempts = attempts
      if (!savedMarker || !failure.isNotFound) throw error
      return this.#mergeNewerVersion(savedMarker, failure)
    })
    if (!saved) return this.#save(signal)
    this.#attempts = []
    this.#weatherMoment = momentOf(sent)
    const { draft } = this
    const isEverythingSaved = isSameMarkerDraft({ ...draft, weather: sent.weather }, sent)
    const stored = { ...marker, markerId: saved.markerId }
    this.#baseDraft = createDraftFromSavedMarker(stored)
    const failedPhotos = this.draft.photos.filter(({ image }) => !image).length
    this.#set({ savedMarker: stored, draft: { ...draft, name: draft.name === sent.name ? marker.name : draft.name } })
    await this.services.storeWork?.()
    return { marker: saved, newPhotos: pendingPhotos.length, failedPhotos, isEverythingSaved }
  }

  /**
   * Handles a change by another phone: finds the new version of the marker and applies the user's changes to it.
   * Resolves when the save can be repeated.
   */
  async #mergeNewerVersion(savedMarker: MarkerModel, failure: AppFailure): Promise<undefined> {
    const found = await this.services.markers.findNewerVersion(savedMarker)
    if (!found) throw new MapObjectDeletedElsewhereError(failure)
    if (found.markerId === savedMarker.markerId) throw failure
    const current = createDraftFromSavedMarker(found)
    const draft = mergeMarkerEdits(this.draft, this.#baseDraft, current)
    const isOfSameMoment = [current, this.draft].some(each => momentOf(each) === momentOf(draft))
    this.#weatherMoment = draft.weather && isOfSameMoment ? momentOf(draft) : undefined
    this.#baseDraft = current
    this.#set({ savedMarker: found, draft })
    return undefined
  }

  /** Makes the next save create a new marker. Call this if another phone has deleted the old one. */
  convertToNew(): void {
    this.#baseDraft = createMarkerDraft()
    this.#attempts = []
    this.#set({ savedMarker: undefined })
  }

  async delete(): Promise<void> {
    const { savedMarker } = this.#state.value
    if (!savedMarker) return
    const deleting = this.services.markers.delete(savedMarker, this.#attempts)
    await deleting.catch(error =>
      handleMapObjectDeletionConflict(error, failure => this.#mergeNewerVersion(savedMarker, failure)),
    )
  }

  dispose(): void {
    this.#disposables.dispose()
  }

  #set(change: Partial<MarkerFormState>): void {
    this.#state.next({ ...this.#state.value, ...change })
  }

  async #waitForWeather(): Promise<void> {
    if (!getVisibleMarkerFormFields(this.draft).hasWeather) return
    // The saved marker may have no weather yet.
    if (this.weather.value.status === 'ready' && momentOf(this.draft) !== this.#weatherMoment) this.weather.outdate()
    await waitForResultOrTimeout(this.weather.load(), weatherTimeoutMs)
  }

  /** If loading fails, the form shows the weather of the saved marker, unless the place or the time has changed. */
  async #loadWeather(signal: AbortSignal): Promise<void> {
    const { draft } = this
    const place = parseMarkerDraftCoordinates(draft)
    const moment = momentOf(draft)
    if (!getVisibleMarkerFormFields(draft).hasWeather || !place || moment === this.#weatherMoment) return
    const seconds = Math.trunc(instantOf(draft.observedAt) / 1000)
    try {
      const conditions = await this.services.weather.getConditions(seconds, place, signal)
      signal.throwIfAborted()
      this.#weatherMoment = moment
      this.change({ weather: createMarkerWeatherInfo(conditions) })
    } catch (error) {
      signal.throwIfAborted()
      AppLogger.d(`No weather for a marker: ${error}`)
      const { savedMarker } = this.#state.value
      const isStored = savedMarker && momentOf(createDraftFromSavedMarker(savedMarker)) === moment
      this.#weatherMoment = undefined
      this.change({ weather: isStored ? savedMarker.weatherInfo : undefined })
      throw error
    }
  }
}

/** Thrown if a new marker wasn't saved because photos couldn't be uploaded. */
export class MarkerPhotoUploadError extends Error {
  constructor(override readonly cause: unknown) {
    super('Photos of a new marker were not sent')
  }
}

/** Thrown if another phone has deleted the object that the user is editing. */
export class MapObjectDeletedElsewhereError extends Error {
  constructor(override readonly cause: unknown) {
    super('A map object was deleted elsewhere')
  }
}

/**
 * Thrown if another phone has changed the object that the user is deleting. The user should see the new version before
 * deleting it.
 */
export class MapObjectChangedElsewhereError extends Error {
  constructor(override readonly cause: unknown) {
    super('A map object was changed elsewhere')
  }
}

/**
 * Handles a failed deletion. Resolves if another phone has already deleted the object. If another phone has changed it,
 * loads the new version with `mergeNewerVersion` and rejects with `MapObjectChangedElsewhereError`.
 */
export async function handleMapObjectDeletionConflict(
  error: unknown,
  mergeNewerVersion: (failure: AppFailure) => Promise<unknown>,
): Promise<void> {
  const failure = AppFailure.from(error)
  if (!failure.isNotFound) throw error
  try {
    await mergeNewerVersion(failure)
  } catch (error) {
    if (error instanceof MapObjectDeletedElsewhereError) return
    throw error
  }
  throw new MapObjectChangedElsewhereError(failure)
}

/**
 * Whether the server may have saved the object although the request has failed. The next save then has to check this.
 * Timeouts count, too, since a slow server may still finish the request.
 */
export const isSaveOutcomeUnknown = ({ kind }: AppFailure): boolean =>
  ['unclear', 'cancelled', 'timedOut'].includes(kind)

const momentOf = ({ lat, lon, observedAt }: Pick<MarkerDraft, 'lat' | 'lon' | 'observedAt'>): string =>
  [lat, lon, observedAt].join()

const instantOf = (wall: string): number =>
  Temporal.PlainDateTime.from(wall).toZonedDateTime(Temporal.Now.timeZoneId()).epochMilliseconds
