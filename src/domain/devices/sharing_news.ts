import { exhaustMap } from 'rxjs'
import { AppLogger } from '../../diagnostics/app_logger'
import { Poller } from '../../kernel/poller'
import { inHome } from '../../kernel/scope'
import { ChannelProvider } from '../../platform/channel_provider'
import { LifeCycle } from '../../platform/life_cycle'
import { PushService } from '../../platform/push_service'
import { CamerasBloc } from './cameras_bloc'
import { CamerasUseCase } from './cameras_use_case'
import { ShareInvitesBloc } from './share_invites_bloc'

/**
 * What others do with shared devices: they offer one, take it back, or allow something else. It shows by itself while the
 * user looks at a page that tells of it.
 */
export class SharingNews {
  static readonly provided = inHome(
    get =>
      new SharingNews(
        get(CamerasUseCase),
        get(CamerasBloc),
        get(ShareInvitesBloc),
        get(LifeCycle),
        get(ChannelProvider),
        get(PushService),
      ),
  )

  constructor(
    private readonly useCase: Pick<CamerasUseCase, 'loadRecords'>,
    private readonly cameras: Pick<CamerasBloc, 'refresh'>,
    private readonly invites: Pick<ShareInvitesBloc, 'load'>,
    private readonly lifeCycle: Pick<LifeCycle, 'state'>,
    private readonly channel: Pick<ChannelProvider, 'addHandler'>,
    private readonly push: Pick<PushService, 'received'>,
  ) {}

  /** Asks that often while the app is in front, and at once when the cloud tells of something. Gives the way to end it. */
  watch(everyMs: number, alsoLoad: () => Promise<void> = async () => {}): () => void {
    const ask = async (signal?: AbortSignal) => {
      await Promise.all([this.#loadDevices(signal), this.invites.load(), alsoLoad()])
    }
    const poller = new Poller(everyMs, async signal => {
      await ask(signal)
      return 'again'
    })
    const visits = this.lifeCycle.state.subscribe(state => {
      if (state === 'resumed') poller.start()
      else poller.dispose()
    })
    const removeHandler = this.channel.addHandler({ method: 'breadCrumb', handle: () => void ask() })
    const notifications = this.push.received.pipe(exhaustMap(() => ask())).subscribe()
    return () => {
      notifications.unsubscribe()
      visits.unsubscribe()
      poller.dispose()
      removeHandler()
    }
  }

  async #loadDevices(signal: AbortSignal | undefined): Promise<void> {
    try {
      // One that is new needs its status, its plan and its picture.
      if ((await this.useCase.loadRecords(signal)) === 'new') void this.cameras.refresh('after')
    } catch (error) {
      if (!signal?.aborted) AppLogger.d(`No news of shared devices: ${error}`)
    }
  }
}
