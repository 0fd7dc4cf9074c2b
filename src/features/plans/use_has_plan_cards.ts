import { Gatekeeper } from '../../diagnostics/gatekeeper'
import { useInstance } from '../../kernel/page_context'
import { useValue } from '../../kernel/state'

/** Whether plans stand in cards, with all that they include. The flag service says which of the two designs a user sees. */
export function useHasPlanCards(): boolean {
  const gatekeeper = useInstance(Gatekeeper)
  return useValue(gatekeeper.told, () => gatekeeper.isOn('newSubscriptionOnboardingFlow'))
}
