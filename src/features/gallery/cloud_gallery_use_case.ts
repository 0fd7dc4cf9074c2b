import * as z from 'zod/mini'
import type { CloudProvider } from '../../cloud/cloud_provider'
import {
  type FileManagerVersion,
  getImages,
  getImagesList,
  getMediaById,
  getMediaCount,
  MediaItems,
  updateFavorites,
} from '../../cloud/operations/gallery'
import { resetPhotosPushCounter } from '../../cloud/operations/services'
import { AppLogger } from '../../diagnostics/app_logger'
import type { Gatekeeper } from '../../diagnostics/gatekeeper'
import { AppFailure } from '../../kernel/failure'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { type Device, deviceFromCamera } from '../../models/gallery/device'
import { type FilterModel, filterDeviceIds, initialFilter, isSameFilter } from '../../models/gallery/filter_model'
import { type RequestedPage, toFilterRequest } from '../../models/gallery/filter_request_model'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { nextTask } from '../../utils/next_task'

/** Pages arrive while the user scrolls. Read as a whole, one would hold up an old phone for several frames. */
const UnreadPage = z.object({ images: z.array(z.unknown()) })
const readAtOnce = 5

/** What the gallery needs of the app's own camera records. */
export interface GalleryCameras {
  getCameras(): Promise<readonly AppCameraModel[]>
  resetNewPhotoCounters(ids: readonly string[]): Promise<void>
}

/** The gallery's way to the cloud: pages of media, each with the camera that took it. */
export class CloudGalleryUseCase {
  /** By the cloud's number of the camera; one record for all its items, since lists get long. */
  #devices: Promise<ReadonlyMap<number, Device>> | undefined

  constructor(
    private readonly cloud: CloudProvider,
    private readonly gatekeeper: Gatekeeper,
    private readonly cameras: GalleryCameras,
  ) {}

  get isDemoMode(): boolean {
    return this.cloud.isDemoMode
  }

  /** In the cloud's order. An empty page is the end. */
  async loadItems(filter: FilterModel, page: RequestedPage, signal: AbortSignal): Promise<readonly GalleryItemModel[]> {
    // A group without cameras would be read as no restriction at all.
    if (filter.groups.length > 0 && filterDeviceIds(filter).length === 0) return []
    const isPlain = isSameFilter(filter, initialFilter, { considerCamera: false }) && !this.cloud.isDemoMode
    const list = isPlain ? getImagesList : getImages
    if (!page.skipCount) this.#devices = undefined
    const [{ images }, devices] = await Promise.all([
      this.cloud.send({ ...list(toFilterRequest(filter, page), this.#version), answer: UnreadPage }, { signal }),
      this.#readDevices(),
    ])
    const items: GalleryItemModel[] = []
    for (let at = 0; at < images.length; at += readAtOnce) {
      await nextTask()
      const read = z.parse(MediaItems, images.slice(at, at + readAtOnce))
      for (const item of read) items.push({ ...item, device: devices.get(item.deviceId) })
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
      const known = (await this.#readDevices()).get(deviceId)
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
      const ids = cameraIds ?? (await this.#activeCameraIds())
      if (ids.length === 0) return
      await this.cloud.send(resetPhotosPushCounter(ids))
      await this.cameras.resetNewPhotoCounters(ids)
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

  async #activeCameraIds(): Promise<string[]> {
    const cameras = await this.cameras.getCameras()
    return cameras.filter(camera => camera.activationState === 'active').map(camera => camera.id)
  }

  #readDevices(): Promise<ReadonlyMap<number, Device>> {
    this.#devices ??= this.cameras
      .getCameras()
      .then(cameras => new Map(cameras.map(camera => [camera.cloudId, deviceFromCamera(camera)])))
    return this.#devices
  }
}
