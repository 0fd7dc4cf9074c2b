import type { Gatekeeper } from '../../diagnostics/feature_flags/gatekeeper'
import type { DependencyGetter } from '../../kernel/scope'
import type { IconComponent } from '../icons/icon'

/** Order of the entries on the account page, in three groups: payments; cameras and people; the app and help. */
export const accountMenuOrder = [
  ['plans', 'billingInfo', 'billingHistory'],
  ['groups', 'deerProfiles', 'sharedAccess', 'notifications'],
  ['supportChat', 'deletedMedia', 'appSettings', 'support'],
] as const

/**
 * Entry of the account page that opens a page of a feature. Defined in `accountMenuEntries` in the feature's
 * `account_menu_entries.ts`, where the account page finds it.
 */
export interface AccountMenuEntry {
  readonly place: (typeof accountMenuOrder)[number][number]
  readonly name: string
  readonly icon: IconComponent
  /** Analytics event for a tap on the entry. */
  readonly event?: string
  readonly testId: string
  /**
   * Whether the menu shows the entry. Called again whenever feature flags arrive. An entry without this function is
   * always shown.
   */
  readonly isOffered?: (flags: Gatekeeper, get: DependencyGetter) => boolean
  /** Hook that returns a note for the entry, if there is one. */
  readonly useNote?: () => string | undefined
  readonly open: (get: DependencyGetter) => void
}
