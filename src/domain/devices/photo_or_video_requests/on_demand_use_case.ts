import { getCameraStates } from '../../../cloud/api_calls/devices'
import { requestOnDemand } from '../../../cloud/api_calls/photo_or_video_requests'
import { CloudProvider } from '../../../cloud/cloud_provider'
import { ConnectivityUseCase } from '../../../cloud/connectivity_use_case'
import { sendInBatches } from '../../../cloud/send_in_batches'
import { AppLogger } from '../../../diagnostics/app_logger'
import { getMillisecondsSince } from '../../../kernel/clock'
import { AppFailure, type DeviceRefusal } from '../../../kernel/failure'
import { ForegroundPoller } from '../../../kernel/foreground_poller'
import { type DependencyGetter, provideWhileSignedIn } from '../../../kernel/scope'
import { getCameraFieldsFromActivity, getCameraFieldsFromDeviceState } from '../../../models/camera/app_camera_model'
import { isVideoRequest, type OnDemandType } from '../../../models/camera/current_camera_activity'
import {
  isPhotoOrVideoRequestPending,
  isStreaming,
  shouldPollDeviceState,
} from '../../../models/camera/photo_and_video_request_rules'
import { AppLifeCycle } from '../../../platform/life_cycle'
import { buySingleVideo } from '../../plans/buy_single_video'
import type { UnsentReason } from '../../plans/purchases'
import { LocalCamerasUseCase } from '../stored_on_phone/local_cameras_use_case'

/** Why a request failed. `unclear`: the camera may have received the request anyway. */
export type OnDemandError =
  'error' | 'unclear' | 'notSupported' | 'cardRefused' | DeviceRefusal | UnsentReason | PlanMediaLimitError

export type PlanMediaLimitError = 'photoLimitReached' | 'videoLimitReached'

const refusals: Readonly<Record<string, OnDemandError>> = {
  PhotoOnDemandSubscriptionLimit: 'photoLimitReached',
  VideoOnDemandSubscriptionLimit: 'videoLimitReached',
  ODStateNotSupported: 'notSupported',
  PaymentError: 'cardRefused',
  PaymentCardNearlyExpired: 'cardRefused',
}

/** Polling interval while a photo or video is pending. A photo arrives within half a minute. */
const pendingIntervalMs = 10_000
/**
 * After a request or a live view has ended, devices are still polled often for this time, because their state can
 * still change.
 */
const settlingMs = 60_000
/**
 * Polling interval while nothing is pending. Other users may request photos, so the app still polls, but rarely, to
 * save battery.
 */
const idleIntervalMs = 300_000

const dependenciesOf = (get: DependencyGetter) => ({
  cloud: get(CloudProvider),
  devices: get(LocalCamerasUseCase),
  lifeCycle: get(AppLifeCycle),
  connectivity: get(ConnectivityUseCase),
  loadPurchases: async () => get((await import('../../plans/purchases')).PurchaseProcessor),
})

/**
 * Requests photos and videos from cameras, and polls the states of the devices: often while a result is pending, rarely
 * while a page shows them, and never in the background.
 */
export class OnDemandUseCase {
  static readonly provided = provideWhileSignedIn(get => new OnDemandUseCase(dependenciesOf(get)))

  readonly #poller: ForegroundPoller
  /** The last time at which each device had a request or live view in progress, by device ID. */
  readonly #busyAt = new Map<string, number>()

  constructor(private readonly services: ReturnType<typeof dependenciesOf>) {
    this.#poller = new ForegroundPoller(services.lifeCycle, {
      triggers: [services.devices.cameras.records],
      intervalMs: isWatched => this.#everyMs(isWatched),
      poll: signal => this.#poll(signal),
    })
  }

  /**
   * Polls the devices even if no result is pending, for pages that show their states. Returns a function that stops
   * the polling.
   */
  watch(): () => void {
    return this.#poller.watch()
  }

  /**
   * Resolves when the server has accepted or refused the request. After that, the camera's `onDemandState` shows the
   * progress. With `force`, the user is charged for a video if the plan has none left.
   */
  async requestOnDemand(id: string, type: OnDemandType, force: boolean): Promise<'taken' | OnDemandError> {
    const { name = '', onDemandState: previousState } = this.services.devices.cameras.find(id) ?? {}
    // Without a network, the request fails at once. Don't let the user wait for the result of a payment then.
    const mayCharge = force && isVideoRequest(type) && this.services.connectivity.hasNetwork
    const apiCall = requestOnDemand(id, type, mayCharge, previousState)
    try {
      if (mayCharge) {
        const result = await buySingleVideo(
          await this.services.loadPurchases(),
          { id, name },
          { previousState },
          apiCall,
        )
        if (result !== 'ordered') return result === 'notOrdered' ? 'error' : result
      } else await this.services.cloud.send(apiCall)
      this.#markRequested(id)
      return 'taken'
    } catch (error) {
      AppLogger.d(`OnDemandPolling: Failed to request onDemand ${error}`)
      const { kind, code, deviceRefusal } = AppFailure.from(error)
      if (kind !== 'unclear') return refusals[code ?? ''] ?? deviceRefusal ?? 'error'
      // The camera may have received the request. Treat it as sent until the camera's state is known, so that the user
      // doesn't request the same again.
      this.#markRequested(id)
      return 'unclear'
    }
  }

  dispose(): void {
    this.#poller.dispose()
  }

  #markRequested(id: string): void {
    this.services.devices.cameras.change(id, () => getCameraFieldsFromActivity({ onDemandState: 'photoRequested' }))
  }

  #everyMs(isWatched: boolean): number | undefined {
    const cameras = this.services.devices.cameras.records.value ?? []
    for (const { id, onDemandState } of cameras) {
      if (isPhotoOrVideoRequestPending(onDemandState) || isStreaming(onDemandState)) this.#busyAt.set(id, Date.now())
    }
    // Pending photos and videos are polled on all pages. A live view is only polled while a page shows the camera.
    if (cameras.some(camera => isPhotoOrVideoRequestPending(camera.onDemandState) && shouldPollDeviceState(camera)))
      return pendingIntervalMs
    if (!isWatched || this.#polledIds.length === 0) return undefined
    return this.#busyIds.length > 0 ? pendingIntervalMs : idleIntervalMs
  }

  get #polledIds(): readonly string[] {
    return (this.services.devices.cameras.records.value ?? []).filter(shouldPollDeviceState).map(({ id }) => id)
  }

  get #busyIds(): readonly string[] {
    return this.#polledIds.filter(id => getMillisecondsSince(this.#busyAt.get(id) ?? 0) < settlingMs)
  }

  async #poll(signal: AbortSignal): Promise<void> {
    const response = this.services.devices.cameras.startRequest()
    const busy = this.#busyIds
    try {
      const ids = busy.length > 0 ? busy : this.#polledIds
      const states = (
        await sendInBatches(ids, batch => this.services.cloud.send(getCameraStates(batch), { signal }))
      ).flat()
      if (signal.aborted || states.length === 0) return
      response.mergeFields(
        new Map(states.map(state => [state.physicalDeviceIdentifiers, getCameraFieldsFromDeviceState(state)])),
      )
    } catch (error) {
      if (!signal.aborted) AppLogger.d(`OnDemandPolling: Failed to get state ${error}`)
    }
  }
}
