import type { Gatekeeper } from '../../diagnostics/gatekeeper'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import type { SecureStore } from '../../platform/secure_store'
import { galleryKeys, parseRecord } from './gallery_stores'

/** Since when media count as new. All times are milliseconds since the epoch. */
export interface LastSeen {
  readonly gallery: number
  /** Where a camera's own media were looked at later than that, by the camera's number. */
  readonly cameras: ReadonlyMap<string, number>
  /** Looked at one by one. */
  readonly readGuids: ReadonlySet<string>
}

export function isNewMedia({ uploadedTime, deviceId, imageGuid }: GalleryItemModel, seen: LastSeen): boolean {
  if (uploadedTime === undefined || seen.readGuids.has(imageGuid)) return false
  return Date.parse(uploadedTime) > (seen.cameras.get(String(deviceId)) ?? seen.gallery)
}

/** Remembers when the user last looked, so that the gallery can mark what has come since. */
export class GalleryNewMediaUseCase {
  #readGuids: ReadonlySet<string> = new Set()
  #sessionStart: Promise<number> | undefined

  constructor(
    private readonly texts: SecureStore,
    private readonly gatekeeper: Gatekeeper,
  ) {}

  /** With the flag on, a mark stays for the whole session, until its item is opened. */
  get isKeptForSession(): boolean {
    return this.gatekeeper.isOn('newMediaIndicatorSessionPersistence')
  }

  /** Who has never looked finds nothing marked: to them everything is new. */
  async getLastSeen(): Promise<LastSeen> {
    this.#sessionStart ??= this.texts.read(galleryKeys.sessionLastSeen).then(toEpochMs)
    const sessionStart = await this.#sessionStart
    if (this.isKeptForSession) return { gallery: sessionStart, cameras: new Map(), readGuids: this.#readGuids }
    const [gallery, cameras] = await Promise.all([this.texts.read(galleryKeys.lastSeen), this.#cameraDates()])
    const times = Object.entries(cameras).map(([id, date]) => [id, toEpochMs(date)] as const)
    return { gallery: toEpochMs(gallery), cameras: new Map(times), readGuids: new Set() }
  }

  /** Without cameras: all of them. */
  async updateLastSeen(cameraIds?: readonly number[]): Promise<void> {
    const now = new Date().toISOString()
    const former = await this.#cameraDates()
    const ids = cameraIds?.map(String) ?? Object.keys(former)
    const cameras = { ...former, ...Object.fromEntries(ids.map(id => [id, now])) }
    await Promise.all([
      this.texts.write(galleryKeys.sessionLastSeen, now),
      this.texts.write(galleryKeys.cameraLastSeen, JSON.stringify(cameras)),
      cameraIds ? undefined : this.texts.write(galleryKeys.lastSeen, now),
    ])
  }

  markRead(guid: string): ReadonlySet<string> {
    this.#readGuids = new Set([...this.#readGuids, guid])
    return this.#readGuids
  }

  async #cameraDates() {
    return parseRecord(await this.texts.read(galleryKeys.cameraLastSeen))
  }
}

function toEpochMs(date: unknown): number {
  const epochMs = typeof date === 'string' ? Date.parse(date) : Number.NaN
  return Number.isNaN(epochMs) ? Date.now() : epochMs
}
