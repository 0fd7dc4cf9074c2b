import { useInstance } from '../kernel/page_context'
import { useValue } from '../kernel/state'
import type { FeatureFlag } from './feature_flags'
import { Gatekeeper } from './gatekeeper'

/** Whether something is switched on. On a slow first start the flags arrive when the component is long there. */
export function useFlag(flag: FeatureFlag): boolean {
  const gatekeeper = useInstance(Gatekeeper)
  return useValue(gatekeeper.told, () => gatekeeper.isOn(flag))
}
