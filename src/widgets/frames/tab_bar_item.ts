import type { ComponentType, RefObject } from 'react'
import type { Gatekeeper } from '../../diagnostics/feature_flags/gatekeeper'
import type { DependencyGetter } from '../../kernel/scope'
import type { IconComponent } from '../icons/icon'

export const tabBarItemOrder = ['cameras', 'gallery', 'map', 'forecast', 'account'] as const

/**
 * Tab of the home page. Defined as `tabBarItem` in the feature's `tab_bar_item.ts`, where the home page finds it.
 * The route of the tab's page needs `layoutPath: '/home'`, so that it opens within the home page.
 */
export interface TabBarItem {
  readonly place: (typeof tabBarItemOrder)[number]
  readonly path: string
  readonly testId: string
  readonly label: string
  readonly icon: IconComponent
  /** Analytics event for opening the tab. */
  readonly event?: string
  /** Whether the tab is shown, checked again whenever feature flags arrive. Without it, the tab is always shown. */
  readonly isOffered?: (flags: Gatekeeper) => boolean
  /** Opens the page. It may show a dialog first. */
  readonly open: (get: DependencyGetter) => void
  /** Called when the user taps the tab that is already open. Without it, the page scrolls to the top. */
  readonly onTapWhileOpen?: (get: DependencyGetter) => void
  /** Hook that returns what the dot on the icon means, or undefined for no dot. */
  readonly useDot?: (isOpen: boolean) => string | undefined
  /** Explanation that is shown while the tab is open. */
  readonly Hint?: ComponentType<{ readonly control: RefObject<HTMLElement | null> }>
}
