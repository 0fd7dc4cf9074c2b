import { BehaviorSubject } from 'rxjs'
import { CloudProvider } from '../../cloud/cloud_provider'
import { inApp } from '../../kernel/scope'
import type { Value } from '../../kernel/state'
import type { SpecialModeTypeModel } from '../../models/special_mode'
import { ClearCacheUseCase } from '../../storage/clear_cache_use_case'
import { SessionEvents } from './session_events'

/** Holds whether the app is as usual or shows the demo. */
export class SpecialModeUseCase {
  static readonly provided = inApp(
    get => new SpecialModeUseCase(get(CloudProvider), get(ClearCacheUseCase), get(SessionEvents)),
  )

  readonly #mode = new BehaviorSubject<SpecialModeTypeModel>('none')

  constructor(
    private readonly cloud: CloudProvider,
    private readonly clearCache: ClearCacheUseCase,
    private readonly events: SessionEvents,
  ) {}

  get mode(): Value<SpecialModeTypeModel> {
    return this.#mode
  }

  /** Whoever the cloud has signed out has left cameras and pictures here, which the demo would show as its own. */
  async enterDemoMode(): Promise<void> {
    this.cloud.forgetUser()
    await this.clearCache.clearAll()
    await this.cloud.setDemoMode(true)
    // An app that is closed in the demo leaves its cameras behind, which the next start must not take for the user's.
    this.clearCache.markDue('demo')
    this.#mode.next('demo')
  }

  /** The demo's cameras and pictures must not be found by whoever signs in next: the home closes, then all is cleared. */
  async exitDemoMode(): Promise<void> {
    this.events.ended.next('asked')
    this.cloud.forgetUser()
    await this.clearCache.clearAll()
    await this.cloud.setDemoMode(false)
    this.#mode.next('none')
  }
}
