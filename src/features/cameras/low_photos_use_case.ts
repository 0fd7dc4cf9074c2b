import * as z from 'zod/mini'
import { CloudProvider } from '../../cloud/cloud_provider'
import {
  acknowledgeLowPhotosNotification,
  checkLowRemainingPhotos,
  type LowRemainingPhotoModel,
} from '../../cloud/operations/low_photos'
import { AppLogger } from '../../diagnostics/app_logger'
import { ageMs } from '../../kernel/clock'
import { inHome } from '../../kernel/scope'
import { Choices, userChoice } from '../../storage/choices'

/** When the user was told of a camera and the cloud couldn't hear of it, by the camera's id. */
const toldAt = userChoice('low_photos_acknowledged_ids', z.record(z.string(), z.number()), {})
const quietMs = 48 * 3_600_000

/** Finds the cameras whose plan is running out of photos, so that the user hears of each once. */
export class LowPhotosUseCase {
  static readonly provided = inHome(get => new LowPhotosUseCase(get(CloudProvider), get(Choices)))

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly choices: Choices,
  ) {}

  /** Never fails: what can't be asked isn't worth an error. */
  async next(): Promise<LowRemainingPhotoModel | undefined> {
    try {
      const low = await this.cloud.send(checkLowRemainingPhotos())
      const told = low && this.choices.of(toldAt).value[low.physicalDeviceIdentifier]
      return told !== undefined && ageMs(told) < quietMs ? undefined : low
    } catch (error) {
      AppLogger.d(`Failed to check low remaining photos ${error}`)
      return undefined
    }
  }

  /** The user sees it. */
  async acknowledge({ physicalDeviceIdentifier: id }: LowRemainingPhotoModel): Promise<void> {
    try {
      await this.cloud.send(acknowledgeLowPhotosNotification(id))
      this.choices.change(toldAt, ({ [id]: _, ...others }) => others)
    } catch (error) {
      AppLogger.e('Failed to notify server that low number of photos message has been received', error)
      this.choices.change(toldAt, told => ({ ...told, [id]: Date.now() }))
    }
  }
}
