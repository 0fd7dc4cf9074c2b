import { BehaviorSubject } from 'rxjs'
import * as z from 'zod/mini'
import { CloudProvider } from '../../cloud/cloud_provider'
import {
  type FileManagerVersion,
  getImages,
  getImagesList,
  getMediaById,
  getMediaCount,
  MediaItems,
  updateFavorites,
} from '../../cloud/operations/gallery'
import { resetPhotosPushCounter } from '../../cloud/operations/notifications'
import { AppLogger } from '../../diagnostics/app_logger'
import { Gatekeeper } from '../../diagnostics/gatekeeper'
import { Disposables } from '../../kernel/disposables'
import { AppFailure } from '../../kernel/failure'
import { inHome } from '../../kernel/scope'
import type { Value } from '../../kernel/state'
import { type Device, deviceFromCamera } from '../../models/gallery/device'
import { type FilterModel, filterDeviceIds, initialFilter, isSameFilter } from '../../models/gallery/filter_model'
import { type RequestedPage, toFilterRequest } from '../../models/gallery/filter_request_model'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { withDefault } from '../../models/json'
import { nextTask } from '../../utils/next_task'
import { sameValue } from '../../utils/same_value'
import { LocalCamerasUseCase } from '../devices/local_cameras_use_case'

/** Pages arrive while the user scrolls. Read as a whole, one would hold up an old phone for several frames. */
const UnreadPage = z.object({ images: withDefault(z.array(z.unknown()), []) })
const readAtOnce = 5

/** By the cloud's number of the camera; one record for all its items, since lists get long. */
type Devices = ReadonlyMap<number, Device>

/** The gallery's way to the cloud: pages of media, each with the camera that took it. */
export class CloudGalleryUseCase {
  static readonly provided = inHome(
    get => new CloudGalleryUseCase(get(CloudProvider), get(Gatekeeper), get(LocalCamerasUseCase)),
  )

  readonly #devices = new BehaviorSubject<Devices | undefined>(undefined)
  readonly #opened = new Disposables()

  constructor(
    private readonly cloud: CloudProvider,
    private readonly gatekeeper: Gatekeeper,
    private readonly local: LocalCamerasUseCase,
  ) {
    this.#opened.add(local.cameras.records.subscribe(() => this.#readDevices()))
  }

  /** Undefined until the user's cameras are known. Changes only when what items tell of them does. */
  get devices(): Value<Devices | undefined> {
    return this.#devices
  }

  dispose(): void {
    this.#opened.dispose()
  }

  get isDemoMode(): boolean {
    return this.cloud.isDemoMode
  }

  /** In the cloud's order. An empty page is the end. */
  async loadItems(filter: FilterModel, page: RequestedPage, signal: AbortSignal): Promise<readonly GalleryItemModel[]> {
    // A group without cameras would be read as no restriction at all.
    if (filter.groups.length > 0 && filterDeviceIds(filter).length === 0) return []
    const isPlain = isSameFilter(filter, initialFilter, { considerCamera: false }) && !this.cloud.isDemoMode
    const list = isPlain ? getImagesList : getImages
    const operation = list(toFilterRequest(filter, page), this.#version)
    const { images } = await this.cloud.send({ ...operation, answer: UnreadPage }, { signal })
    const items: GalleryItemModel[] = []
    for (let at = 0; at < images.length; at += readAtOnce) {
      await nextTask()
      const read = z.parse(MediaItems, images.slice(at, at + readAtOnce))
      for (const item of read) items.push({ ...item, device: this.#devices.value?.get(item.deviceId) })
    }
    // Without a single item that makes sense it would look like the end, or like an empty gallery.
    if (items.length === 0 && images.length > 0) throw new AppFailure('unreadable', 'No item of the page can be read')
    await nextTask()
    return items
  }

  async getMediaCount(filter: FilterModel, ignoreCache: boolean, signal: AbortSignal): Promise<number> {
    return (await this.cloud.send(getMediaCount(toFilterRequest(filter), { ignoreCache }), { signal })) ?? 0
  }

  /** With all details. Undefined when the cloud doesn't have the item any more. */
  async loadItem(guid: string, deviceId: number, signal?: AbortSignal): Promise<GalleryItemModel | undefined> {
    try {
      const id = { imageGuid: guid, deviceId }
      const item = await this.cloud.send(getMediaById(id, this.#version), { signal })
      if (item?.device?.lifecycleState === 'detached')
        return { ...item, device: undefined, detachedDevice: item.device }
      if (!item?.device || item.device.accessRights) return item
      const known = this.#devices.value?.get(deviceId)
      const accessRights = item.device.isForeign ? (known?.accessRights ?? 'viewOnly') : 'fullRights'
      return { ...item, device: { ...item.device, accessRights } }
    } catch (error) {
      const { code, message } = AppFailure.from(error)
      if (code?.includes('InvalidValue') || message.includes('InvalidValue')) return undefined
      throw error
    }
  }

  /** The items as they are now. */
  updateFavorite({ imageGuid, deviceId }: GalleryItemModel, isFavorite: boolean): Promise<readonly GalleryItemModel[]> {
    return this.cloud.send(updateFavorites([{ imageGuid, deviceId, isFavorite }], this.#version))
  }

  /** The user has seen what these cameras took, or all of them. Not worth an error. */
  async resetNewPhotoCounters(cameraIds?: readonly string[]): Promise<void> {
    try {
      const { cameras } = this.local
      const active = cameras.records.value?.filter(camera => camera.activationState === 'active') ?? []
      const ids = cameraIds ?? active.map(({ id }) => id)
      if (ids.length === 0) return
      await this.cloud.send(resetPhotosPushCounter(ids))
      for (const id of ids) cameras.change(id, () => ({ newPhotoCounter: 0 }))
    } catch (error) {
      AppLogger.i(`Failed to reset counters ${error}`)
    }
  }

  get #version(): FileManagerVersion {
    return {
      shortUrls: this.gatekeeper.isOn('cloudFrontShortenURL'),
      cursorBased: this.gatekeeper.isOn('cursorBasedGallery'),
      oldApi: this.gatekeeper.isOn('oldFileManagerApi'),
    }
  }

  #readDevices(): void {
    const known = this.#devices.value
    const devices = this.local.cameras.records.value?.map(camera => {
      const device = deviceFromCamera(camera)
      const former = known?.get(camera.cloudId)
      return [camera.cloudId, former && sameValue(former, device) ? former : device] as const
    })
    if (!devices) return
    const isSame = known?.size === devices.length && devices.every(([id, device]) => known.get(id) === device)
    if (!isSame) this.#devices.next(new Map(devices))
  }
}
