import { Gatekeeper } from '../../diagnostics/feature_flags/gatekeeper'
import { useDependency } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import { type NavigationTab, navigationTabOrder } from '../../widgets/frames/navigation_tab'

const files = import.meta.glob<NavigationTab>('../../features/*/navigation_tab.ts', {
  eager: true,
  import: 'navigationTab',
})

const placeOf = ({ place }: NavigationTab) => navigationTabOrder.indexOf(place)
const tabs = Object.values(files).sort((a, b) => placeOf(a) - placeOf(b))

export function useNavigationTabs(): readonly NavigationTab[] {
  const flags = useDependency(Gatekeeper)
  useObservableValue(flags.told)
  return tabs.filter(({ isOffered }) => isOffered?.(flags) ?? true)
}
