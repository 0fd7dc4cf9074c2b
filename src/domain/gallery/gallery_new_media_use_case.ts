import { Gatekeeper } from '../../diagnostics/gatekeeper'
import { inHome } from '../../kernel/scope'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { Choices } from '../../storage/choices'
import { cameraLastSeenDates, lastSeenDate, sessionLastSeenDate } from './gallery_choices'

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

/**
 * A camera's card counts what has come since anybody looked: so many of its last uploads are new, also on a phone that
 * has never shown them. Cameras go by their numbers.
 */
export function withCounted(
  seen: LastSeen,
  items: readonly GalleryItemModel[],
  counts: ReadonlyMap<number, number>,
): LastSeen {
  const cameras = new Map(seen.cameras)
  for (const [id, count] of counts) {
    const uploads = items.flatMap(item => (item.deviceId === id && item.uploadedTime) || [])
    const first = uploads
      .map(time => Date.parse(time))
      .sort((one, other) => other - one)
      .slice(0, count)
      .at(-1)
    const known = cameras.get(String(id)) ?? seen.gallery
    if (first !== undefined && first <= known) cameras.set(String(id), first - 1)
  }
  return { ...seen, cameras }
}

/** Remembers when the user last looked, so that the gallery can mark what has come since. */
export class GalleryNewMediaUseCase {
  static readonly provided = inHome(get => new GalleryNewMediaUseCase(get(Choices), get(Gatekeeper)))

  readonly #sessionStart: number
  #readGuids: ReadonlySet<string> = new Set()

  constructor(
    private readonly choices: Choices,
    private readonly gatekeeper: Gatekeeper,
  ) {
    this.#sessionStart = toEpochMs(choices.of(sessionLastSeenDate).value)
  }

  /** With the flag on, a mark stays for the whole session, until its item is opened. */
  get isKeptForSession(): boolean {
    return this.gatekeeper.isOn('newMediaIndicatorSessionPersistence')
  }

  /** Who has never looked finds only what has come since the app opened marked: to them everything is new. */
  getLastSeen(): LastSeen {
    if (this.isKeptForSession) {
      return { gallery: this.#sessionStart, cameras: new Map(), readGuids: this.#readGuids }
    }
    const cameras = Object.entries(this.choices.of(cameraLastSeenDates).value)
    return {
      gallery: toEpochMs(this.choices.of(lastSeenDate).value, this.#sessionStart),
      cameras: new Map(cameras.map(([id, date]) => [id, toEpochMs(date)])),
      readGuids: new Set(),
    }
  }

  /** Without cameras: all of them. */
  updateLastSeen(cameraIds?: readonly number[]): void {
    const now = new Date().toISOString()
    this.choices.change(cameraLastSeenDates, former => {
      const ids = cameraIds?.map(String) ?? Object.keys(former)
      return { ...former, ...Object.fromEntries(ids.map(id => [id, now])) }
    })
    this.choices.set(sessionLastSeenDate, now)
    if (!cameraIds) this.choices.set(lastSeenDate, now)
  }

  markRead(guid: string): ReadonlySet<string> {
    this.#readGuids = new Set([...this.#readGuids, guid])
    return this.#readGuids
  }
}

function toEpochMs(date: string | null, otherwise = Date.now()): number {
  const epochMs = Date.parse(date ?? '')
  return Number.isNaN(epochMs) ? otherwise : epochMs
}
