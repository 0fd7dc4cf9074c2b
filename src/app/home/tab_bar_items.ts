import { Gatekeeper } from '../../diagnostics/feature_flags/gatekeeper'
import { useDependency } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import { type TabBarItem, tabBarItemOrder } from '../../widgets/frames/tab_bar_item'

const files = import.meta.glob<TabBarItem>('../../features/*/tab_bar_item.ts', {
  eager: true,
  import: 'tabBarItem',
})

const placeOf = ({ place }: TabBarItem) => tabBarItemOrder.indexOf(place)
const tabs = Object.values(files).sort((a, b) => placeOf(a) - placeOf(b))

export function useTabBarItems(): readonly TabBarItem[] {
  const gatekeeper = useDependency(Gatekeeper)
  useObservableValue(gatekeeper.flags)
  return tabs.filter(({ isOffered }) => isOffered?.(gatekeeper) ?? true)
}
