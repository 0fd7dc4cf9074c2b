import type { ComponentType, RefObject } from 'react'
import type { Gatekeeper } from '../../diagnostics/gatekeeper'
import type { Get } from '../../kernel/scope'
import type { IconShape } from '../icons/icon'

/** From left to right. */
export const homeTabPlaces = ['cameras', 'gallery', 'map', 'forecast', 'account'] as const

/**
 * One of the pages at the foot of the home. It stands as `homeTab` in the feature's `home_tab.ts`, where the home finds
 * it; the page's route says `tabOf: '/home'`.
 */
export interface HomeTab {
  readonly place: (typeof homeTabPlaces)[number]
  readonly path: string
  readonly mark: string
  readonly label: string
  readonly icon: IconShape
  /** What the choice of the tab is called in reports. */
  readonly event?: string
  /** Asked anew whenever flags arrive. Without it the tab is always there. */
  readonly isOffered?: (flags: Gatekeeper) => boolean
  /** Leads to the page. It may have something to ask first. */
  readonly open: (get: Get) => void
  /** What a tap does while the tab is open, in place of leading to its top. */
  readonly tapAgain?: (get: Get) => void
  /** A hook: what the dot on the icon tells, if there is one. */
  readonly useDot?: (isOpen: boolean) => string | undefined
  /** Explains the tab while it is open. */
  readonly Hint?: ComponentType<{ readonly control: RefObject<HTMLElement | null> }>
}
