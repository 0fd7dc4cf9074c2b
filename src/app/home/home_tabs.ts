import { Gatekeeper } from '../../diagnostics/gatekeeper'
import { useInstance } from '../../kernel/page_context'
import { useValue } from '../../kernel/state'
import { type HomeTab, homeTabOrder } from '../../widgets/frames/home_tab'

const files = import.meta.glob<HomeTab>('../../features/*/home_tab.ts', { eager: true, import: 'homeTab' })

const placeOf = ({ place }: HomeTab) => homeTabOrder.indexOf(place)
const tabs = Object.values(files).sort((a, b) => placeOf(a) - placeOf(b))

/** Returns the tabs that are available, depending on feature flags. */
export function useHomeTabs(): readonly HomeTab[] {
  const flags = useInstance(Gatekeeper)
  useValue(flags.told)
  return tabs.filter(({ isOffered }) => isOffered?.(flags) ?? true)
}
