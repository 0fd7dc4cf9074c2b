import { appBuildTimeSettings } from '../../kernel/build_time_settings'
import { Feedback } from '../../kernel/feedback'
import { Router } from '../../kernel/router'
import { type DependencyGetter, provideWhileSignedIn } from '../../kernel/scope'
import { defineTexts } from '../../kernel/texts'
import type { IncomingLinkOrigin } from '../../platform/incoming_links'

const texts = defineTexts({ finishFirst: 'Finish this first, then tap the link again.' })

/**
 * Opens one kind of link into the app, for example from an email or a scanned code. Features export a list of them,
 * named `deepLinkHandlers`, from their `deep_link_handlers.ts`.
 */
export interface DeepLinkHandler<Found = unknown> {
  /** Parses the link. Returns undefined if the link is of another kind. */
  find(url: URL): Found | undefined
  /**
   * Opens the link's target. Only called while the app is in the foreground and the home page is open. If the link
   * comes from `outside`, the user must confirm any change or payment.
   *
   * `get` throws if the home has closed in the meantime, for example because the session has ended. So call it right
   * before you open a page or dialog, not before an `await`.
   */
  open(get: DependencyGetter, found: Found, source: IncomingLinkOrigin): void | Promise<void>
}

export const defineDeepLinkHandler = <Found>(link: DeepLinkHandler<Found>): DeepLinkHandler => link as DeepLinkHandler

/**
 * Whether this is a link with which other apps and web pages open the app. Such a link has the app's own scheme, or
 * the path `/open-app` on one of the app's web hosts.
 */
export function isLinkThatOpensApp({ href }: URL): boolean {
  const hosts = [...Object.values(appBuildTimeSettings.webHosts), globalThis.location?.origin]
  return (
    href.startsWith(`${appBuildTimeSettings.appId}:`) ||
    hosts.some(host => host && href.startsWith(`${host}${urlPathThatOpensApp}`))
  )
}

export const urlPathThatOpensApp = '/open-app'

export const notificationUrlScheme = 'quarrowcam:'

/** Whether the app was opened by a link. If so, no startup prompts open. */
export class AppOpenedByLinkFlag {
  static readonly provided = provideWhileSignedIn(() => new AppOpenedByLinkFlag())
  hasOpenedApp = false
  /** Resolves when the target of the latest link has opened, or couldn't be opened. */
  whenTargetOpened: Promise<void> = Promise.resolve()
}

/** Whether a page or dialog is open on top of the main tab, so that the user is in the middle of something. */
export const hasOpenPageOrDialog = (get: DependencyGetter): boolean =>
  get(Router).paths.length > 1 || get(Feedback).overlays.value.length > 0

/**
 * Closes the open pages one by one like the back button, so that each can save or ask first. Resolves to true if all of
 * them are closed and only a main tab is left. A dialog that doesn't close on an outside tap stays open, with the pages
 * below it, and the user sees a message. So does an open question whether to leave a page.
 */
export async function closeOpenPages(get: DependencyGetter): Promise<boolean> {
  const [router, feedback] = [get(Router), get(Feedback)]
  for (;;) {
    const top = router.pages.value.at(-1)
    const hasEditor = feedback.overlays.value.some(each => each.page === top && !each.closesOnOutsideTap)
    if (hasEditor || router.isAskingToLeave) {
      feedback.showMessage(texts.finishFirst, { staticText: true })
      return false
    }
    if (!top || router.isLowest(top)) return true
    await router.maybePop()
    // If the page is still open, either the user wants to stay, or the page is still saving and will close itself
    // later.
    if (router.pages.value.includes(top)) return false
  }
}
