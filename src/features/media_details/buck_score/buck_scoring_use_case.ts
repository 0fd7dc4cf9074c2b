import {
  type BuckPhotoToScore,
  type BuckScoreResponseModel,
  type BuckScoringStatus,
  estimateBuckScore,
  getBuckScore,
  getBuckScoringStatus,
} from '../../../cloud/api_calls/buck_scoring'
import { CloudProvider } from '../../../cloud/cloud_provider'
import { AppLogger } from '../../../diagnostics/app_logger'
import { LocalCamerasUseCase } from '../../../domain/devices/stored_on_phone/local_cameras_use_case'
import { TokenStorageUseCase } from '../../../domain/session/token_storage_use_case'
import { AppFailure } from '../../../kernel/failure'
import { provideWhileSignedIn } from '../../../kernel/scope'
import type { GalleryItemModel } from '../../../models/gallery/gallery_item_model'
import { waitMilliseconds } from '../../../utils/wait_milliseconds'

const maxPolls = 36
const pollIntervalMs = 5000

/** Lets the server score a buck's antlers. This takes a while, so the status is polled. */
export class BuckScoringUseCase {
  static readonly provided = provideWhileSignedIn(
    get => new BuckScoringUseCase(get(CloudProvider), get(TokenStorageUseCase), get(LocalCamerasUseCase)),
  )

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly tokens: Pick<TokenStorageUseCase, 'getStoredUserId'>,
    private readonly devices: Pick<LocalCamerasUseCase, 'cameras'>,
  ) {}

  async requestScore(item: GalleryItemModel, signal: AbortSignal): Promise<BuckScoreResponseModel> {
    const photo = await this.#photoOf(item)
    const { status } = await this.cloud.send(estimateBuckScore(photo))
    return this.#pollScore(photo, status, signal)
  }

  /** Waits for a scoring that is already in progress. */
  async resumeScore(item: GalleryItemModel, signal: AbortSignal): Promise<BuckScoreResponseModel> {
    return this.#pollScore(await this.#photoOf(item), 'inProgress', signal)
  }

  async fetchScore(item: GalleryItemModel): Promise<BuckScoreResponseModel> {
    return this.cloud.send(getBuckScore(await this.#photoOf(item)))
  }

  async #pollScore(
    photo: BuckPhotoToScore,
    first: BuckScoringStatus,
    signal: AbortSignal,
  ): Promise<BuckScoreResponseModel> {
    let status = first
    for (let polls = 0; status !== 'completed'; polls++) {
      if (status === 'failed' || status === 'timedOut' || polls >= maxPolls) {
        throw new AppFailure('timedOut', `Buck scoring ended as ${status}`)
      }
      if (polls > 0) await waitMilliseconds(pollIntervalMs)
      throwIfAborted(signal)
      try {
        status = (await this.cloud.send(getBuckScoringStatus(photo))).status
      } catch (error) {
        // Continue polling after a failed status request, since the server continues the scoring.
        AppLogger.d(`Buck scoring status polling failed for ${photo.imageGuid}: ${error}`)
        status = 'inProgress'
      }
    }
    throwIfAborted(signal)
    return this.cloud.send(getBuckScore(photo))
  }

  /**
   * Returns the IDs that identify a photo in requests about its score. The server stores scores by the camera's owner,
   * so the owner's ID is also necessary if the camera is shared with the user.
   */
  async #photoOf({ imageGuid, deviceId, device }: GalleryItemModel): Promise<BuckPhotoToScore> {
    const ownerUserId =
      device?.ownerUser?.userId ??
      (device?.isForeign
        ? this.devices.cameras.find(device.physicalDeviceIdentifier)?.ownerUserId
        : await this.tokens.getStoredUserId())
    if (ownerUserId === undefined) throw new AppFailure('unexpected', 'The owner of the camera is unknown')
    return { imageGuid, deviceId, ownerUserId }
  }
}

function throwIfAborted(signal: AbortSignal): void {
  if (signal.aborted) throw new AppFailure('cancelled', 'The scoring was aborted')
}
