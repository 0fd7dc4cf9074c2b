/*
 * Follows devices through their activation by asking the cloud about each one at a fixed interval.
 * The local device list decides which devices are polled, and the cloud's answer decides when one
 * of them is reloaded. The reload has to update that list, because a device is polled until its
 * local record says that it is settled.
 */
import { getCameraById } from '../../cloud/api_calls/devices'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AppLogger } from '../../diagnostics/app_logger'
import { ForegroundPoller } from '../../kernel/foreground_poller'
import { provideWhileSignedIn } from '../../kernel/scope'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { effectiveSimState } from '../../models/camera/from_camera_model'
import { AppLifeCycle } from '../../platform/life_cycle'
import { CamerasBloc } from './cameras_bloc'
import { LocalCamerasUseCase } from './stored_on_phone/local_cameras_use_case'

const pollIntervalMs = 5000

/**
 * One of the two is enough: a device that is already 'active' is still polled while its SIM is in
 * 'activation'. The same test serves the local record and the cloud's answer, so both agree on
 * when an activation ends.
 */
const isActivating = ({ simState, activationState }: Pick<AppCameraModel, 'simState' | 'activationState'>) =>
  simState === 'activation' || activationState === 'onboarding'

/**
 * While a page shows the devices, polls those that are being activated. Reloads a device when its activation has ended.
 */
export class CameraActivationBloc {
  static readonly provided = provideWhileSignedIn(
    get => new CameraActivationBloc(get(CloudProvider), get(LocalCamerasUseCase), get(CamerasBloc), get(AppLifeCycle)),
  )

  readonly #poller: ForegroundPoller

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly devices: LocalCamerasUseCase,
    private readonly cameras: Pick<CamerasBloc, 'refreshItem'>,
    lifeCycle: Pick<AppLifeCycle, 'state'>,
  ) {
    this.#poller = new ForegroundPoller(lifeCycle, {
      triggers: [devices.cameras.records],
      // Undefined means no polling. The list is read anew each time, so the polling ends when the
      // last activating device has settled.
      intervalMs: isWatched => (isWatched && this.#activating.length > 0 ? pollIntervalMs : undefined),
      poll: async signal => {
        await Promise.all(this.#activating.map(({ id }) => this.#check(id, signal)))
      },
    })
  }

  /** Starts polling. Call this while a page shows the devices. Returns a function that stops the polling. */
  watch(): () => void {
    return this.#poller.watch()
  }

  dispose(): void {
    this.#poller.dispose()
  }

  /**
   * Empty as long as the list has no value yet.
   */
  get #activating(): readonly AppCameraModel[] {
    return this.devices.cameras.records.value?.filter(isActivating) ?? []
  }

  /**
   * Handles its own errors, so one device that fails doesn't spoil the poll of the others. The
   * failed one is still activating in the list and gets its turn again at the next interval.
   */
  async #check(id: string, signal: AbortSignal): Promise<void> {
    try {
      const device = await this.cloud.send(getCameraById(id), { signal })
      // No device in the answer counts as settled too, so that the reload can bring the local list
      // up to date.
      const isSettled =
        !device || !isActivating({ simState: effectiveSimState(device), activationState: device.lifecycleState })
      if (isSettled) await this.cameras.refreshItem(id)
    } catch (error) {
      if (!signal.aborted) AppLogger.d(`Failed to get camera ${error}`)
    }
  }
}
