import { BehaviorSubject, combineLatest } from 'rxjs'
import { CloudProvider } from '../../cloud/cloud_provider'
import { getCameraStates, requestOnDemand } from '../../cloud/operations/devices'
import { AppLogger } from '../../diagnostics/app_logger'
import { ageMs } from '../../kernel/clock'
import { Disposables } from '../../kernel/disposables'
import { AppFailure } from '../../kernel/failure'
import { Poller } from '../../kernel/poller'
import { inHome } from '../../kernel/scope'
import { deviceStateFields } from '../../models/camera/app_camera_model'
import type { OnDemandType } from '../../models/camera/on_demand'
import { isAwaited, isFollowed } from '../../models/camera/on_demand_offer'
import { LifeCycle } from '../../platform/life_cycle'
import { LocalCamerasUseCase } from './local_cameras_use_case'

/** Why a camera wasn't asked; with `unclear` it may have been. */
export type OnDemandError = 'error' | 'unclear' | 'notSupported' | OnDemandLimit

/** Its plan has nothing left for it. */
export type OnDemandLimit = 'photoLimitReached' | 'videoLimitReached'

const refusals: Readonly<Record<string, OnDemandError>> = {
  PhotoOnDemandSubscriptionLimit: 'photoLimitReached',
  VideoOnDemandSubscriptionLimit: 'videoLimitReached',
  ODStateNotSupported: 'notSupported',
}

const everyMs = 10_000

/**
 * Asks cameras for photos and videos, and lets the devices tell again and again how far they are: all of them while a
 * page shows it, else only those that owe an answer, and none while nobody looks at the app.
 */
export class OnDemandUseCase {
  static readonly provided = inHome(
    get => new OnDemandUseCase(get(CloudProvider), get(LocalCamerasUseCase), get(LifeCycle)),
  )

  readonly #opened = new Disposables()
  readonly #watchers = new BehaviorSubject(0)
  readonly #poller = new Poller(everyMs, signal => this.#poll(signal))
  #askedAt = Date.now()

  constructor(
    private readonly cloud: CloudProvider,
    private readonly local: LocalCamerasUseCase,
    private readonly lifeCycle: LifeCycle,
  ) {
    this.#opened.add(this.#poller)
    const causes = [local.cameras.records, lifeCycle.state, this.#watchers] as const
    this.#opened.add(combineLatest(causes).subscribe(() => this.#startOrStop()))
  }

  /** For a page that shows what the devices are doing. Ends with the function that it gives. */
  watch(): () => void {
    this.#watchers.next(this.#watchers.value + 1)
    return () => this.#watchers.next(this.#watchers.value - 1)
  }

  /**
   * Ends when the cloud has taken the request or refused it; the camera's own state tells what follows. With `force` a
   * video is bought when the plan has none left.
   */
  async requestOnDemand(id: string, type: OnDemandType, force: boolean): Promise<'taken' | OnDemandError> {
    try {
      await this.cloud.send(requestOnDemand(id, type, force))
      this.local.cameras.change(id, () => ({ onDemandState: 'photoRequested' }))
      return 'taken'
    } catch (error) {
      AppLogger.d(`OnDemandPolling: Failed to request onDemand ${error}`)
      const { kind, code } = AppFailure.from(error)
      return refusals[code ?? ''] ?? (kind === 'unclear' ? 'unclear' : 'error')
    }
  }

  dispose(): void {
    this.#opened.dispose()
  }

  get #followed(): readonly string[] {
    const isShown = this.#watchers.value > 0
    const cameras = this.local.cameras.records.value ?? []
    return cameras
      .filter(camera => isFollowed(camera) && (isShown || isAwaited(camera.onDemandState)))
      .map(({ id }) => id)
  }

  #startOrStop(): void {
    if (this.lifeCycle.state.value !== 'resumed' || this.#followed.length === 0) {
      this.#poller.dispose()
      return
    }
    // Who comes back to a photo that they have asked for needn't wait once more.
    const isOwed = this.local.cameras.records.value?.some(({ onDemandState }) => isAwaited(onDemandState))
    this.#poller.start(isOwed && ageMs(this.#askedAt) > everyMs ? 'now' : 'afterInterval')
  }

  async #poll(signal: AbortSignal): Promise<'again' | 'done'> {
    this.#askedAt = Date.now()
    const answer = this.local.cameras.ask()
    try {
      const states = await this.cloud.send(getCameraStates(this.#followed), { signal })
      if (signal.aborted || states.length === 0) return 'again'
      answer.join(new Map(states.map(state => [state.physicalDeviceIdentifiers, deviceStateFields(state)])))
    } catch (error) {
      if (!signal.aborted) AppLogger.d(`OnDemandPolling: Failed to get state ${error}`)
    }
    return 'again'
  }
}
