import { BehaviorSubject } from 'rxjs'
import type { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import type { Value } from '../../kernel/state'
import type { SecureStore } from '../../platform/secure_store'

const storageKey = 'bounding_boxes_showing'

/** Whether the user wants to see frames around the animals on photos. */
export class BoxChoice {
  readonly #isOn = new BehaviorSubject(false)

  constructor(
    private readonly store: SecureStore,
    private readonly analytics: AnalyticsUseCase,
  ) {
    void store.read(storageKey).then(stored => this.#isOn.next(stored === 'true'))
  }

  get isOn(): Value<boolean> {
    return this.#isOn
  }

  toggle(): void {
    const isOn = !this.#isOn.value
    this.#isOn.next(isOn)
    const action = isOn ? 'Enable Animal Recognition' : 'Disable Animal Recognition'
    this.analytics.track('Gallery Media Detail - Animal Recognition', { Action: action })
    void this.store.write(storageKey, String(isOn))
  }
}
