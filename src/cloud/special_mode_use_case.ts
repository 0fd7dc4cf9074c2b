import { BehaviorSubject } from 'rxjs'
import type { Value } from '../kernel/state'
import type { SpecialModeTypeModel } from '../models/special_mode'
import type { ClearCacheUseCase } from '../storage/clear_cache_use_case'
import type { CloudProvider } from './cloud_provider'
import type { ConnectivityUseCase } from './connectivity_use_case'

export type SpecialModeResult = 'success' | 'noConnection'

/** Holds whether the app is as usual, shows the demo, or works from what it has stored. */
export class SpecialModeUseCase {
  readonly #mode = new BehaviorSubject<SpecialModeTypeModel>('none')

  constructor(
    private readonly cloud: CloudProvider,
    private readonly connectivity: ConnectivityUseCase,
    private readonly clearCache: ClearCacheUseCase,
    private readonly onExit: () => void,
  ) {}

  get mode(): Value<SpecialModeTypeModel> {
    return this.#mode
  }

  /** Whoever the cloud has signed out has left cameras and pictures here, which the demo would show as its own. */
  async enterDemoMode(): Promise<void> {
    this.cloud.forgetUser()
    await this.clearCache.clearAll()
    await this.cloud.setDemoMode(true)
    this.#mode.next('demo')
  }

  /** The demo's cameras and pictures must not be found by whoever signs in next: the home closes, then all is cleared. */
  async exitDemoMode(): Promise<void> {
    this.onExit()
    this.cloud.forgetUser()
    await this.clearCache.clearAll()
    await this.cloud.setDemoMode(false)
    this.#mode.next('none')
  }

  /** What the button of the mode's banner does. */
  async executeSpecialModeAction(): Promise<SpecialModeResult> {
    if (this.#mode.value === 'demo') await this.exitDemoMode()
    if (this.#mode.value === 'offline') return this.connectivity.isOnline ? 'success' : 'noConnection'
    return 'success'
  }
}
