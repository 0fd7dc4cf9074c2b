import { useDependency } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import type { FeatureFlagName } from './feature_flags'
import { Gatekeeper } from './gatekeeper'

/** Whether a feature flag is on. Renders the component again if the flags arrive later. */
export function useFeatureFlag(flag: FeatureFlagName): boolean {
  const gatekeeper = useDependency(Gatekeeper)
  return useObservableValue(gatekeeper.flags, () => gatekeeper.isOn(flag))
}
