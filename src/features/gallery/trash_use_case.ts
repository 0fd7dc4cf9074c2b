import type { ApiCall } from '../../cloud/api_call'
import type { ImageIdModel } from '../../cloud/api_calls/gallery'
import { restoreAll, restoreImages, trashAll, trashImages } from '../../cloud/api_calls/gallery_trash'
import type { CloudProvider } from '../../cloud/cloud_provider'
import type { CloudGalleryUseCase } from '../../domain/gallery/cloud_gallery_use_case'
import { AppFailure } from '../../kernel/failure'

export type TrashAction = 'restore' | 'remove'

interface TrashCalls {
  readonly some: (images: readonly ImageIdModel[]) => ApiCall<void>
  readonly allBut: (exceptGuids: readonly string[] | null) => ApiCall<void>
}

const operations: Readonly<Record<TrashAction, TrashCalls>> = {
  restore: { some: restoreImages, allBut: restoreAll },
  remove: { some: trashImages, allBut: trashAll },
}

/** After a change of the whole trash, this many media are enough to find out what has become of them. */
const sampleSize = 10

/**
 * Restores media from the trash or deletes them permanently. Another phone may have done either before. Both methods
 * resolve to whether the media are now where the user wants them.
 */
export class TrashUseCase {
  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly media: Pick<CloudGalleryUseCase, 'loadItem'>,
  ) {}

  async change(action: TrashAction, images: readonly ImageIdModel[], signal?: AbortSignal): Promise<boolean> {
    if (await this.#send(operations[action].some(images), signal)) return true
    const [first, ...others] = images
    if (!first || others.length === 0) return this.#areAsWanted(action, images, signal)
    // The server may have refused all because one of them isn't in the trash anymore, so change each by itself.
    let areAsWanted = true
    for (const image of images) if (!(await this.change(action, [image], signal))) areAsWanted = false
    return areAsWanted
  }

  /** Changes the whole trash except for the media with these GUIDs. `images` are some of the media to change. */
  async changeAllBut(
    excludedGuids: readonly string[],
    action: TrashAction,
    images: readonly ImageIdModel[],
    signal?: AbortSignal,
  ): Promise<boolean> {
    const apiCall = operations[action].allBut(excludedGuids.length > 0 ? excludedGuids : null)
    return (await this.#send(apiCall, signal)) || this.#areAsWanted(action, images.slice(0, sampleSize), signal)
  }

  /** Resolves to false if the media aren't in the trash. That's also the case if the same request arrives twice. */
  async #send(apiCall: ApiCall<void>, signal: AbortSignal | undefined): Promise<boolean> {
    try {
      await this.cloud.send(apiCall, { signal })
      return true
    } catch (error) {
      if (AppFailure.from(error).status === 404) return false
      throw error
    }
  }

  /** Whether media that aren't in the trash were restored or permanently deleted, depending on the action. */
  async #areAsWanted(
    action: TrashAction,
    images: readonly ImageIdModel[],
    signal: AbortSignal | undefined,
  ): Promise<boolean> {
    const found = await Promise.all(images.map(image => this.media.loadItem(image.imageGuid, image.deviceId, signal)))
    return found.every(item => (item !== undefined) === (action === 'restore'))
  }
}
