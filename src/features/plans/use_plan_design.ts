import { Gatekeeper } from '../../diagnostics/gatekeeper'
import { useInstance } from '../../kernel/page_context'
import { useValue } from '../../kernel/state'

/** Plans and receipts have two designs each. The flag service says which one a user sees. */
export function usePlanDesign() {
  const gatekeeper = useInstance(Gatekeeper)
  const hasPlanCards = useValue(gatekeeper.told, () => gatekeeper.isOn('newSubscriptionOnboardingFlow'))
  const hasSchedule = useValue(gatekeeper.told, () => gatekeeper.isOn('newOnboardingFlow'))
  return { hasPlanCards, hasSchedule }
}
