import { Feedback } from '../../kernel/feedback'
import { Router } from '../../kernel/router'
import { type Get, inHome } from '../../kernel/scope'
import { settings } from '../../kernel/settings'
import type { LinkSource } from '../../platform/incoming_links'

/**
 * A kind of link into the app: from a message, an e-mail, a code that was scanned. A feature lists its own as `appLinks`
 * in its `app_links.ts`, which loads when a link comes: `appLink({ find, open })`.
 */
export interface AppLink<Found = unknown> {
  /** What the link says, or undefined when it is another's. */
  find(url: URL): Found | undefined
  /**
   * Shows it. The home is open and the app in front; pages and dialogs may be open as well. Whatever costs or changes
   * something is asked for first when the link comes from `outside`.
   */
  open(get: Get, found: Found, source: LinkSource): void | Promise<void>
}

export const appLink = <Found>(link: AppLink<Found>): AppLink => link as AppLink

/** Links that other apps and pages have for this one: `/open-app` on the web host of any environment, or on our own. */
export function isOpenAppLink({ href }: URL): boolean {
  const hosts = [...Object.values(settings.webHosts), globalThis.location?.origin]
  return href.startsWith(`${settings.appId}:`) || hosts.some(host => host && href.startsWith(`${host}${openAppPath}`))
}

export const openAppPath = '/open-app'

/** Links of the messages that the cloud sends to the phone begin so. */
export const messageScheme = 'quarrowcam:'

/** Whether the user has come by a link. Then nothing else opens by itself. */
export class Arrival {
  static readonly provided = inHome(() => new Arrival())
  isByLink = false
}

/** Whether a page or a dialog is open over the tab: the user is in the middle of something. */
export const isBusy = (get: Get): boolean => get(Router).paths.length > 1 || get(Feedback).overlays.value.length > 0

/**
 * Goes back page by page as the user would, so that each can save or ask first. Says whether only a tab is left. A dialog
 * that a stray tap doesn't close stays, and what lies below it.
 */
export async function leaveOpenPages(get: Get): Promise<boolean> {
  const [router, { overlays }] = [get(Router), get(Feedback)]
  for (;;) {
    if (overlays.value.some(({ closesOnTapBeside }) => !closesOnTapBeside)) return false
    const top = router.pages.value.at(-1)
    if (!top || router.isLowest(top)) return true
    await router.maybePop()
    // One that saves first closes by itself, and says that it has stayed.
    if (router.pages.value.includes(top)) return false
  }
}
