import { BehaviorSubject } from 'rxjs'
import { CloudProvider } from '../../../cloud/cloud_provider'
import { provideWhileAppIsOpen } from '../../../kernel/scope'
import type { ObservableValue } from '../../../kernel/state'
import type { SpecialModeTypeModel } from '../../../models/demo_mode_state'
import { ClearCacheUseCase } from '../../../storage/clear_cache_use_case'
import { UserFolder } from '../../../storage/user_folder'
import { SessionEndNotifier } from '../session_end_notifier'

/** Turns the demo on and off. */
export class SpecialModeUseCase {
  static readonly provided = provideWhileAppIsOpen(
    get => new SpecialModeUseCase(get(CloudProvider), get(UserFolder), get(ClearCacheUseCase), get(SessionEndNotifier)),
  )

  readonly #mode = new BehaviorSubject<SpecialModeTypeModel>('none')
  #reopenPreviousFolder = () => {}

  constructor(
    private readonly cloud: CloudProvider,
    private readonly userFolder: Pick<UserFolder, 'openForDemo'>,
    private readonly clearCache: Pick<ClearCacheUseCase, 'clearAll'>,
    private readonly events: SessionEndNotifier,
  ) {}

  get mode(): ObservableValue<SpecialModeTypeModel> {
    return this.#mode
  }

  /** Starts the demo. Rejects if the signal is aborted: the user may be signing in instead. */
  async enterDemoMode(signal?: AbortSignal): Promise<void> {
    // Load the demo before changing anything, since this can take long.
    await this.cloud.loadDemo()
    signal?.throwIfAborted()
    this.cloud.endUserSession()
    this.#reopenPreviousFolder = this.userFolder.openForDemo()
    await this.cloud.setDemoMode(true)
    this.#mode.next('demo')
  }

  async exitDemoMode(): Promise<void> {
    this.events.ended.next('asked')
    this.cloud.endUserSession()
    this.#reopenPreviousFolder()
    void this.clearCache.clearAll()
    await this.cloud.setDemoMode(false)
    this.#mode.next('none')
  }
}
