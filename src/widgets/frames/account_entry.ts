import type { Gatekeeper } from '../../diagnostics/gatekeeper'
import type { Get } from '../../kernel/scope'
import type { IconShape } from '../icons/icon'

/** From top to bottom, in three groups: paying, cameras and people, the app and help with it. */
export const accountPlaces = [
  ['plans', 'billingInfo', 'billingHistory'],
  ['groups', 'deerProfiles', 'sharedAccess', 'notifications'],
  ['supportChat', 'deletedMedia', 'appSettings', 'support'],
] as const

/**
 * A way from the account page to a page of the feature. It stands among the `accountEntries` in the feature's
 * `account_entries.ts`, where the account finds it.
 */
export interface AccountEntry {
  readonly place: (typeof accountPlaces)[number][number]
  readonly name: string
  readonly icon: IconShape
  /** What its choice is called in reports. */
  readonly event?: string
  readonly testId: string
  /** Asked anew whenever flags arrive. Without it the entry is always there. */
  readonly isOffered?: (flags: Gatekeeper, get: Get) => boolean
  /** A hook: what there is to know before the tap, if anything. */
  readonly useNote?: () => string | undefined
  readonly open: (get: Get) => void
}
