import { CloudProvider } from '../../../cloud/cloud_provider'
import {
  type BuckScoreResponseModel,
  type BuckScoringStatus,
  estimateBuckScore,
  getBuckScore,
  getBuckScoringStatus,
  type ScoredPhoto,
} from '../../../cloud/operations/buck_scoring'
import { AppLogger } from '../../../diagnostics/app_logger'
import { LocalCamerasUseCase } from '../../../domain/devices/local_cameras_use_case'
import { TokenStorageUseCase } from '../../../domain/session/token_storage_use_case'
import { AppFailure } from '../../../kernel/failure'
import { inHome } from '../../../kernel/scope'
import type { GalleryItemModel } from '../../../models/gallery/gallery_item_model'
import { pause } from '../../../utils/pause'

const mostPolls = 36
const pollEveryMs = 5000

/** Has the antlers of a buck measured. The cloud takes its time, so it is asked again and again. */
export class BuckScoringUseCase {
  static readonly provided = inHome(
    get => new BuckScoringUseCase(get(CloudProvider), get(TokenStorageUseCase), get(LocalCamerasUseCase)),
  )

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly tokens: Pick<TokenStorageUseCase, 'getStoredUserId'>,
    private readonly local: Pick<LocalCamerasUseCase, 'cameras'>,
  ) {}

  async requestScore(item: GalleryItemModel, signal: AbortSignal): Promise<BuckScoreResponseModel> {
    const photo = await this.#photoOf(item)
    const { status } = await this.cloud.send(estimateBuckScore(photo))
    return this.#await(photo, status, signal)
  }

  /** For a photo that the cloud is measuring already. */
  async resumeScore(item: GalleryItemModel, signal: AbortSignal): Promise<BuckScoreResponseModel> {
    return this.#await(await this.#photoOf(item), 'inProgress', signal)
  }

  /** For one that is done. */
  async fetchScore(item: GalleryItemModel): Promise<BuckScoreResponseModel> {
    return this.cloud.send(getBuckScore(await this.#photoOf(item)))
  }

  async #await(photo: ScoredPhoto, first: BuckScoringStatus, signal: AbortSignal): Promise<BuckScoreResponseModel> {
    let status = first
    for (let polls = 0; status !== 'completed'; polls++) {
      if (status === 'failed' || status === 'timedOut' || polls >= mostPolls) {
        throw new AppFailure('timedOut', `Buck scoring ended as ${status}`)
      }
      if (polls > 0) await pause(pollEveryMs)
      throwIfEnded(signal)
      try {
        status = (await this.cloud.send(getBuckScoringStatus(photo))).status
      } catch (error) {
        // The measuring goes on all the same.
        AppLogger.d(`Buck scoring status polling failed for ${photo.imageGuid}: ${error}`)
        status = 'inProgress'
      }
    }
    throwIfEnded(signal)
    return this.cloud.send(getBuckScore(photo))
  }

  /** The cloud files a score under the camera's owner, also for those whom the camera is shared with. */
  async #photoOf({ imageGuid, deviceId, device }: GalleryItemModel): Promise<ScoredPhoto> {
    const ownerUserId =
      device?.ownerUser?.userId ??
      (device?.isForeign
        ? this.local.cameras.find(device.physicalDeviceIdentifier)?.ownerUserId
        : await this.tokens.getStoredUserId())
    if (ownerUserId === undefined) throw new AppFailure('unexpected', 'Nobody knows whose camera this is')
    return { imageGuid, deviceId, ownerUserId }
  }
}

function throwIfEnded(signal: AbortSignal): void {
  if (signal.aborted) throw new AppFailure('cancelled', 'Nobody waits for the score any more')
}
