import { BehaviorSubject } from 'rxjs'
import { CloudProvider } from '../../../cloud/cloud_provider'
import { provideWhileAppIsOpen } from '../../../kernel/scope'
import type { ObservableValue } from '../../../kernel/state'
import type { SpecialModeTypeModel } from '../../../models/demo_mode_state'
import { ClearCacheUseCase } from '../../../storage/clear_cache_use_case'
import { SessionEndNotifier } from '../session_end_notifier'

/** Turns the demo on and off. */
export class SpecialModeUseCase {
  static readonly provided = provideWhileAppIsOpen(
    get => new SpecialModeUseCase(get(CloudProvider), get(ClearCacheUseCase), get(SessionEndNotifier)),
  )

  readonly #mode = new BehaviorSubject<SpecialModeTypeModel>('none')

  constructor(
    private readonly cloud: CloudProvider,
    private readonly clearCache: ClearCacheUseCase,
    private readonly events: SessionEndNotifier,
  ) {}

  get mode(): ObservableValue<SpecialModeTypeModel> {
    return this.#mode
  }

  /**
   * Starts the demo. Clears the cache first, since it may still contain the cameras and photos of an expired session.
   * Rejects if the signal is aborted: the user may be signing in instead.
   */
  async enterDemoMode(signal?: AbortSignal): Promise<void> {
    // Load the demo before changing anything, since this can take long.
    await this.cloud.loadDemo()
    signal?.throwIfAborted()
    this.cloud.endUserSession()
    // Mark the demo's data for deletion. Otherwise, if the app is closed during the demo, the next start would show the
    // demo's cameras as the user's.
    await this.clearCache.clearAll((await this.#findGuestMark()) ?? 'demo')
    signal?.throwIfAborted()
    await this.cloud.setDemoMode(true)
    this.#mode.next('demo')
  }

  /** Ends the demo: closes its pages, then deletes its cameras and photos so that the next user doesn't see them. */
  async exitDemoMode(): Promise<void> {
    this.events.ended.next('asked')
    this.cloud.endUserSession()
    await this.clearCache.clearAll(await this.#findGuestMark())
    await this.cloud.setDemoMode(false)
    this.#mode.next('none')
  }

  /**
   * The demo doesn't delete a guest's email address and ID, since the guest may still be signed in in another window.
   * So they must stay marked for deletion at the next start.
   */
  async #findGuestMark(): Promise<'guest' | undefined> {
    return (await this.clearCache.findDue()) === 'guest' ? 'guest' : undefined
  }
}
