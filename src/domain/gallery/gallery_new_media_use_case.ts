import { Gatekeeper } from '../../diagnostics/feature_flags/gatekeeper'
import { provideWhileSignedIn } from '../../kernel/scope'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { PreferenceStore } from '../../storage/preference_store'
import { cameraLastSeenDates, galleryLastSeenDate, lastGalleryVisitDate } from './gallery_view_history'

/** The times after which uploads count as new, in milliseconds since the epoch. */
export interface MediaSeenByUser {
  readonly gallery: number
  /** Times for individual cameras, by cloud ID. `gallery` applies to all other cameras. */
  readonly cameras: ReadonlyMap<string, number>
  /** Items that the user has opened. */
  readonly readGuids: ReadonlySet<string>
}

export function isNewMedia({ uploadedTime, deviceId, imageGuid }: GalleryItemModel, seen: MediaSeenByUser): boolean {
  if (uploadedTime === undefined || seen.readGuids.has(imageGuid)) return false
  return Date.parse(uploadedTime) > (seen.cameras.get(String(deviceId)) ?? seen.gallery)
}

/**
 * Marks the latest uploads of each camera as new. `counts` contains the number of new uploads for each camera's ID,
 * as shown on the device cards. This works even on a phone that has never shown the gallery.
 */
export function markLatestUploadsAsNew(
  seen: MediaSeenByUser,
  items: readonly GalleryItemModel[],
  counts: ReadonlyMap<number, number>,
): MediaSeenByUser {
  const cameras = new Map(seen.cameras)
  for (const [id, count] of counts) {
    const uploads = items.flatMap(item => (item.deviceId === id && item.uploadedTime) || [])
    const oldestNew = uploads
      .map(time => Date.parse(time))
      .sort((one, other) => other - one)
      .slice(0, count)
      .at(-1)
    const lastSeen = cameras.get(String(id)) ?? seen.gallery
    if (oldestNew !== undefined && oldestNew <= lastSeen) cameras.set(String(id), oldestNew - 1)
  }
  return { ...seen, cameras }
}

/** Stores when the user last saw the gallery, so that newer media can be marked as new. */
export class GalleryNewMediaUseCase {
  static readonly provided = provideWhileSignedIn(
    get => new GalleryNewMediaUseCase(get(PreferenceStore), get(Gatekeeper)),
  )

  readonly #sessionStart: number
  #readGuids: ReadonlySet<string> = new Set()

  constructor(
    private readonly preferences: PreferenceStore,
    private readonly gatekeeper: Gatekeeper,
  ) {
    this.#sessionStart = toEpochMs(preferences.of(lastGalleryVisitDate).value)
  }

  /**
   * Feature flag: whether the marks of new media stay for the whole session. Otherwise they disappear when the user
   * opens an item.
   */
  get isKeptForSession(): boolean {
    return this.gatekeeper.isOn('newMediaIndicatorSessionPersistence')
  }

  /**
   * Returns the times after which uploads count as new. On the first visit, that's the start of the app: otherwise
   * all media would be marked as new.
   */
  getLastSeen(): MediaSeenByUser {
    if (this.isKeptForSession) {
      return { gallery: this.#sessionStart, cameras: new Map(), readGuids: this.#readGuids }
    }
    const cameras = Object.entries(this.preferences.of(cameraLastSeenDates).value)
    return {
      gallery: toEpochMs(this.preferences.of(galleryLastSeenDate).value, this.#sessionStart),
      cameras: new Map(cameras.map(([id, date]) => [id, toEpochMs(date)])),
      readGuids: new Set(),
    }
  }

  /** Records that the user has now seen the media of these cameras, or of all cameras. */
  updateLastSeen(cameraIds?: readonly number[]): void {
    const now = new Date().toISOString()
    this.preferences.change(cameraLastSeenDates, dates => {
      const ids = cameraIds?.map(String) ?? Object.keys(dates)
      return { ...dates, ...Object.fromEntries(ids.map(id => [id, now])) }
    })
    this.preferences.set(lastGalleryVisitDate, now)
    if (!cameraIds) this.preferences.set(galleryLastSeenDate, now)
  }

  markRead(guid: string): ReadonlySet<string> {
    this.#readGuids = new Set([...this.#readGuids, guid])
    return this.#readGuids
  }
}

function toEpochMs(date: string | null, fallback = Date.now()): number {
  const epochMs = Date.parse(date ?? '')
  return Number.isNaN(epochMs) ? fallback : epochMs
}
