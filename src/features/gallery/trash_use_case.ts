import type { ApiCall } from '../../cloud/api_call'
import type { ImageIdModel } from '../../cloud/api_calls/gallery'
import { restoreAll, restoreImages, trashAll, trashImages } from '../../cloud/api_calls/gallery_trash'
import type { CloudProvider } from '../../cloud/cloud_provider'
import type { CloudGalleryUseCase } from '../../domain/gallery/cloud_gallery_use_case'
import { createNextPageRequest, isAfterEnd } from '../../domain/gallery/gallery_media_store'
import { timeOf } from '../../domain/gallery/items_by_date'
import { AppFailure } from '../../kernel/failure'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'

export type TrashAction = 'restore' | 'remove'

interface TrashCalls {
  readonly some: (images: readonly ImageIdModel[]) => ApiCall<void>
  readonly allBut: (exceptGuids: readonly string[] | null) => ApiCall<void>
}

const operations: Readonly<Record<TrashAction, TrashCalls>> = {
  restore: { some: restoreImages, allBut: restoreAll },
  remove: { some: trashImages, allBut: trashAll },
}

type TrashedMedia = ImageIdModel & Partial<Pick<GalleryItemModel, 'createdDateTime' | 'uploadedTime'>>

/** If many media are no longer in the trash, this many are enough to find out what has become of them. */
const sampleSize = 10
const itemsPerPage = 200

/**
 * Restores media from the trash or deletes them permanently. Another phone may have done either before. So `change` and
 * `changeAllBut` resolve to whether the media are now where the user wants them.
 */
export class TrashUseCase {
  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly media: Pick<CloudGalleryUseCase, 'loadItem' | 'loadTrash'>,
  ) {}

  async change(action: TrashAction, images: readonly TrashedMedia[], signal?: AbortSignal): Promise<boolean> {
    if (await this.#send(operations[action].some(images), signal)) return true
    // The server refuses all if one of them isn't in the trash anymore. So change the others without it.
    const others = await this.findInTrash(images, signal).catch(throwUnclear)
    const gone = images.filter(image => !others.includes(image))
    const areOthersChanged = others.length === 0 || (gone.length > 0 && (await this.change(action, others, signal)))
    return areOthersChanged && this.#areAsWanted(action, gone, signal)
  }

  /** Changes the whole trash except for the media with these GUIDs. `images` are some of the media to change. */
  async changeAllBut(
    action: TrashAction,
    excludedGuids: readonly string[],
    images: readonly ImageIdModel[],
    signal?: AbortSignal,
  ): Promise<boolean> {
    const apiCall = operations[action].allBut(excludedGuids.length > 0 ? excludedGuids : null)
    return (await this.#send(apiCall, signal)) || this.#areAsWanted(action, images, signal)
  }

  /** Returns those of the media that are still in the trash. */
  async findInTrash<T extends TrashedMedia>(images: readonly T[], signal?: AbortSignal): Promise<readonly T[]> {
    const oldest = Math.min(...images.map(timeOf))
    const listed: GalleryItemModel[] = []
    for (let isAtEnd = false; !isAtEnd; ) {
      const last = listed.at(-1)
      const request = { takeCount: itemsPerPage, skipCount: listed.length, ...createNextPageRequest(last) }
      const page = await this.media.loadTrash(request, signal)
      isAtEnd = isAfterEnd(page, last) || page.some(item => timeOf(item) < oldest)
      listed.push(...page)
    }
    const guids = new Set(listed.map(({ imageGuid }) => imageGuid))
    return images.filter(({ imageGuid }) => guids.has(imageGuid))
  }

  /**
   * Resolves to false if the server refuses the change because some of the media aren't in the trash. Then check where
   * they are: if an earlier response was lost, the change may already have been applied.
   */
  async #send(apiCall: ApiCall<void>, signal: AbortSignal | undefined): Promise<boolean> {
    try {
      await this.cloud.send(apiCall, { signal })
      return true
    } catch (error) {
      if (AppFailure.from(error).isNotFound) return false
      throw error
    }
  }

  /** Whether media that aren't in the trash were restored or permanently deleted, depending on the action. */
  async #areAsWanted(
    action: TrashAction,
    images: readonly ImageIdModel[],
    signal: AbortSignal | undefined,
  ): Promise<boolean> {
    const checks = images
      .slice(0, sampleSize)
      .map(image => this.media.loadItem(image.imageGuid, image.deviceId, signal))
    const found = await Promise.all(checks).catch(throwUnclear)
    return found.every(item => (item !== undefined) === (action === 'restore'))
  }
}

/** If the app can't find out what has become of the media, they may be where the user wants them. */
function throwUnclear(error: unknown): never {
  throw new AppFailure('unclear', 'Failed to check what has become of the media', { cause: error })
}
