import { BehaviorSubject } from 'rxjs'
import { CloudProvider } from '../../cloud/cloud_provider'
import { inApp } from '../../kernel/scope'
import type { ReadonlyValue } from '../../kernel/state'
import type { SpecialModeTypeModel } from '../../models/special_mode'
import { ClearCacheUseCase } from '../../storage/clear_cache_use_case'
import { SessionEvents } from './session_events'

/** Turns the demo on and off. */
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

  get mode(): ReadonlyValue<SpecialModeTypeModel> {
    return this.#mode
  }

  /**
   * Clears the cache first: a user whose session expired has left cameras and photos, which the demo would show as its own.
   */
  async enterDemoMode(): Promise<void> {
    this.cloud.endUserSession()
    await this.clearCache.clearAll()
    await this.cloud.setDemoMode(true)
    // If the app is closed in the demo, the next start must not take the demo's cameras for the user's.
    this.clearCache.markDue('demo')
    this.#mode.next('demo')
  }

  /** Closes the home, then deletes the demo's cameras and photos so that the next user doesn't see them. */
  async exitDemoMode(): Promise<void> {
    this.events.ended.next('asked')
    this.cloud.endUserSession()
    await this.clearCache.clearAll()
    await this.cloud.setDemoMode(false)
    this.#mode.next('none')
  }
}
