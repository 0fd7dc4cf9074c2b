import { BehaviorSubject, combineLatest } from 'rxjs'
import { CloudProvider } from '../../cloud/cloud_provider'
import { getCameraById } from '../../cloud/operations/devices'
import { AppLogger } from '../../diagnostics/app_logger'
import { Disposables } from '../../kernel/disposables'
import { Poller } from '../../kernel/poller'
import { inHome } from '../../kernel/scope'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { effectiveSimState } from '../../models/camera/from_camera_model'
import { LifeCycle } from '../../platform/life_cycle'
import { CamerasBloc } from './cameras_bloc'
import { LocalCamerasUseCase } from './local_cameras_use_case'

const everyMs = 5000

const isActivating = ({ simState, activationState }: Pick<AppCameraModel, 'simState' | 'activationState'>) =>
  simState === 'activation' || activationState === 'onboarding'

/** Lets a device that is just being activated show how that ended, as soon as it has, while somebody looks. */
export class CameraActivationBloc {
  static readonly provided = inHome(
    get => new CameraActivationBloc(get(CloudProvider), get(LocalCamerasUseCase), get(CamerasBloc), get(LifeCycle)),
  )

  readonly #opened = new Disposables()
  readonly #watchers = new BehaviorSubject(0)
  readonly #poller = new Poller(everyMs, signal => this.#poll(signal))

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly local: LocalCamerasUseCase,
    private readonly cameras: Pick<CamerasBloc, 'refreshItem'>,
    lifeCycle: LifeCycle,
  ) {
    this.#opened.add(this.#poller)
    const causes = [local.cameras.records, lifeCycle.state, this.#watchers] as const
    this.#opened.add(
      combineLatest(causes).subscribe(() => {
        const isLookedAt = this.#watchers.value > 0 && lifeCycle.state.value === 'resumed'
        if (isLookedAt && local.cameras.records.value?.some(isActivating)) this.#poller.start()
        else this.#poller.dispose()
      }),
    )
  }

  /** For a page that shows the devices. Ends with the function that it gives. */
  watch(): () => void {
    this.#watchers.next(this.#watchers.value + 1)
    return () => this.#watchers.next(this.#watchers.value - 1)
  }

  dispose(): void {
    this.#opened.dispose()
  }

  async #poll(signal: AbortSignal): Promise<'again'> {
    const waiting = this.local.cameras.records.value?.filter(isActivating) ?? []
    await Promise.all(waiting.map(({ id }) => this.#ask(id, signal)))
    return 'again'
  }

  async #ask(id: string, signal: AbortSignal): Promise<void> {
    try {
      const device = await this.cloud.send(getCameraById(id), { signal })
      if (!device) return
      const isSettled = !isActivating({ simState: effectiveSimState(device), activationState: device.lifecycleState })
      if (isSettled) await this.cameras.refreshItem(id)
    } catch (error) {
      if (!signal.aborted) AppLogger.d(`Failed to get camera ${error}`)
    }
  }
}
