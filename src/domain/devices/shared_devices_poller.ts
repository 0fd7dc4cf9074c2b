import { EMPTY, filter, merge, switchMap, tap, throttle, timer } from 'rxjs'
import { ConnectivityUseCase } from '../../cloud/connectivity_use_case'
import { AppLogger } from '../../diagnostics/app_logger'
import { Poller } from '../../kernel/poller'
import { type DependencyGetter, provideWhileSignedIn } from '../../kernel/scope'
import { AppLifeCycle } from '../../platform/life_cycle'
import { ChannelProvider } from '../../platform/native_app_bridge'
import { PushNotificationService } from '../../platform/push_service'
import { getRetryPauseMs } from '../../utils/retry_pause'
import { CamerasBloc } from './cameras_bloc'
import { CamerasUseCase } from './cameras_use_case'
import { DeviceSharingInvitationsBloc } from './device_sharing_invitations_bloc'

const dependenciesOf = (get: DependencyGetter) => ({
  useCase: get(CamerasUseCase),
  cameras: get(CamerasBloc),
  invites: get(DeviceSharingInvitationsBloc),
  connectivity: get(ConnectivityUseCase),
  lifeCycle: get(AppLifeCycle),
  channel: get(ChannelProvider),
  push: get(PushNotificationService),
})

/** How often the details of the devices are reloaded. After an hour, the cards would call them outdated. */
const detailsIntervalMs = 30 * 60_000

/**
 * Pauses before the devices are reloaded because some details were lost. That may happen each time, and each reload takes
 * data and battery, so the pauses soon become long.
 */
const lostDetailsPauses = { firstMs: 8000, longestMs: 10 * 60_000, growth: 8 }

/**
 * While a page shows the devices, checks regularly whether other users have changed what they share. Reloads the
 * devices with their details after a notification, since their cards show the latest photos, and if some details were
 * lost.
 */
export class SharedDevicesPoller {
  static readonly provided = provideWhileSignedIn(get => new SharedDevicesPoller(dependenciesOf(get)))

  constructor(private readonly services: ReturnType<typeof dependenciesOf>) {}

  /**
   * Starts to load the devices and sharing invitations regularly, except while the app is in the background. Also
   * loads them at once after a push notification or a message from the native app. Returns a function that stops all
   * this.
   */
  watch(everyMs: number, alsoLoad: () => Promise<unknown> = async () => {}): () => void {
    const load = async (signal?: AbortSignal) => {
      await Promise.all([this.#loadDevices(signal), this.services.invites.load(), alsoLoad()])
    }
    const poller = new Poller(everyMs, async signal => {
      await load(signal)
      return 'again'
    })
    const detailsPoller = new Poller(detailsIntervalMs, async () => {
      await this.services.cameras.request.load()
      return 'again'
    })
    const pollers = [poller, detailsPoller]
    const visits = this.services.lifeCycle.state.subscribe(state => {
      for (const each of pollers) state === 'resumed' ? each.start() : each.dispose()
    })
    const removeHandler = this.services.channel.addHandler({ method: 'breadCrumb', handle: () => void load() })
    let retryCount = 0
    const repeats = this.services.useCase.lastDetails.pipe(
      switchMap(details => {
        if (details === 'lost') return timer(getRetryPauseMs(retryCount, lostDetailsPauses))
        if (details === 'complete') retryCount = 0
        return EMPTY
      }),
      // If the phone is offline or the app in the background, the devices are reloaded as soon as that changes.
      tap(() => this.services.cameras.request.outdate()),
      filter(() => this.services.connectivity.isOnline && this.services.lifeCycle.state.value === 'resumed'),
      tap(() => retryCount++),
    )
    // Never aborts running requests: on a slow connection, the cards would stay without statuses as long as photos keep
    // arriving. If more notifications arrive during a reload, one more follows.
    const reload = async () => {
      await this.services.useCase.detailsLoaded
      // In the background, the notification only marks the devices as outdated: see `CamerasBloc`.
      if (reloads.closed || this.services.lifeCycle.state.value !== 'resumed') return
      await Promise.all([this.services.cameras.request.reload(), alsoLoad()])
      await this.services.useCase.detailsLoaded
    }
    const reloads = merge(this.services.push.received, repeats)
      .pipe(throttle(reload, { leading: true, trailing: true }))
      .subscribe()
    return () => {
      reloads.unsubscribe()
      visits.unsubscribe()
      for (const each of pollers) each.dispose()
      removeHandler()
    }
  }

  async #loadDevices(signal: AbortSignal | undefined): Promise<void> {
    try {
      // `loadRecords` doesn't load the status, plan and photo of a new device.
      if ((await this.services.useCase.loadRecords(signal)) === 'new') void this.services.cameras.request.reload()
    } catch (error) {
      if (!signal?.aborted) AppLogger.d(`Failed to check for changes of shared devices: ${error}`)
    }
  }
}
