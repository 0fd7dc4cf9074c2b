import { CloudProvider } from '../../cloud/cloud_provider'
import { getCameraStates, requestOnDemand } from '../../cloud/operations/devices'
import { AppLogger } from '../../diagnostics/app_logger'
import { ageMs } from '../../kernel/clock'
import { AppFailure } from '../../kernel/failure'
import { inHome } from '../../kernel/scope'
import { WatchedPoller } from '../../kernel/watched_poller'
import { deviceStateFields } from '../../models/camera/app_camera_model'
import type { OnDemandType } from '../../models/camera/on_demand'
import { isAwaited, isFollowed, isStreaming } from '../../models/camera/on_demand_offer'
import { LifeCycle } from '../../platform/life_cycle'
import { LocalCamerasUseCase } from './local_cameras_use_case'

/** Why a camera wasn't asked; with `unclear` it may have been. */
export type OnDemandError = 'error' | 'unclear' | 'notSupported' | 'cardRefused' | OnDemandLimit

/** Its plan has nothing left for it. */
export type OnDemandLimit = 'photoLimitReached' | 'videoLimitReached'

const refusals: Readonly<Record<string, OnDemandError>> = {
  PhotoOnDemandSubscriptionLimit: 'photoLimitReached',
  VideoOnDemandSubscriptionLimit: 'videoLimitReached',
  ODStateNotSupported: 'notSupported',
  PaymentError: 'cardRefused',
  PaymentCardNearlyExpired: 'cardRefused',
}

/** A photo that was asked for comes within half a minute. */
const awaitedEveryMs = 10_000
/** Soon after it, what the camera says still changes. */
const settlesWithinMs = 60_000
/** Others may ask cameras too, and the radio wants its rest. */
const atRestEveryMs = 300_000

/**
 * Asks cameras for photos and videos, and lets the devices tell again and again how far they are: often those that owe an
 * answer, the others now and then while a page shows them, and none while nobody looks at the app.
 */
export class OnDemandUseCase {
  static readonly provided = inHome(
    get => new OnDemandUseCase(get(CloudProvider), get(LocalCamerasUseCase), get(LifeCycle)),
  )

  readonly #poller: WatchedPoller
  /** When each device was last seen with a request or a live view in progress, by its id. */
  readonly #busyAt = new Map<string, number>()

  constructor(
    private readonly cloud: CloudProvider,
    private readonly local: LocalCamerasUseCase,
    lifeCycle: Pick<LifeCycle, 'state'>,
  ) {
    this.#poller = new WatchedPoller(lifeCycle, {
      causes: [local.cameras.records],
      everyMs: isWatched => this.#everyMs(isWatched),
      ask: signal => this.#ask(signal),
    })
  }

  /** For a page that shows what the devices are doing. Ends with the function that it gives. */
  watch(): () => void {
    return this.#poller.watch()
  }

  /**
   * Ends when the cloud has taken the request or refused it; the camera's own state tells what follows. With `force` a
   * video is bought when the plan has none left.
   */
  async requestOnDemand(id: string, type: OnDemandType, force: boolean): Promise<'taken' | OnDemandError> {
    const former = this.local.cameras.find(id)?.onDemandState
    try {
      await this.cloud.send(requestOnDemand(id, type, force, former))
      this.#expectAnswer(id)
      return 'taken'
    } catch (error) {
      AppLogger.d(`OnDemandPolling: Failed to request onDemand ${error}`)
      const { kind, code } = AppFailure.from(error)
      if (kind !== 'unclear') return refusals[code ?? ''] ?? 'error'
      // Nobody is to pay for it twice: until the camera can be asked, it counts as being at it.
      this.#expectAnswer(id)
      return 'unclear'
    }
  }

  dispose(): void {
    this.#poller.dispose()
  }

  #expectAnswer(id: string): void {
    this.local.cameras.change(id, () => ({ onDemandState: 'photoRequested' }))
  }

  #everyMs(isWatched: boolean): number | undefined {
    const cameras = this.local.cameras.records.value ?? []
    for (const { id, onDemandState } of cameras) {
      if (isAwaited(onDemandState) || isStreaming(onDemandState)) this.#busyAt.set(id, Date.now())
    }
    // A live view is followed only while a page shows the camera: nobody waits for its end elsewhere.
    if (cameras.some(camera => isAwaited(camera.onDemandState) && isFollowed(camera))) return awaitedEveryMs
    if (!isWatched || this.#followed.length === 0) return undefined
    return this.#busy.length > 0 ? awaitedEveryMs : atRestEveryMs
  }

  get #followed(): readonly string[] {
    return (this.local.cameras.records.value ?? []).filter(isFollowed).map(({ id }) => id)
  }

  get #busy(): readonly string[] {
    return this.#followed.filter(id => ageMs(this.#busyAt.get(id) ?? 0) < settlesWithinMs)
  }

  async #ask(signal: AbortSignal): Promise<void> {
    const answer = this.local.cameras.ask()
    const busy = this.#busy
    try {
      const states = await this.cloud.send(getCameraStates(busy.length > 0 ? busy : this.#followed), { signal })
      if (signal.aborted || states.length === 0) return
      answer.join(new Map(states.map(state => [state.physicalDeviceIdentifiers, deviceStateFields(state)])))
    } catch (error) {
      if (!signal.aborted) AppLogger.d(`OnDemandPolling: Failed to get state ${error}`)
    }
  }
}
