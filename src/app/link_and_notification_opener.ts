import { BehaviorSubject, combineLatest, type Observable } from 'rxjs'
import { AppLogger } from '../diagnostics/app_logger'
import { AppOpenedByLinkFlag, type DeepLinkHandler, urlPathThatOpensApp } from '../domain/home/deep_link_handler'
import { LinkedPageOpener } from '../domain/home/linked_page_opener'
import { SpecialModeUseCase } from '../domain/session/demo_mode/special_mode_use_case'
import { SessionEndNotifier } from '../domain/session/session_end_notifier'
import { accountCreationRoute, launchPageRoute } from '../features/sign_in/sign_in_routes'
import { appBuildTimeSettings } from '../kernel/build_time_settings'
import { commonTexts } from '../kernel/common_texts'
import { AppFailure } from '../kernel/failure'
import { type DialogOrSheet, Feedback } from '../kernel/feedback'
import type { PageStackEntry } from '../kernel/page_stack_entry'
import { defineRoute } from '../kernel/route'
import { Router } from '../kernel/router'
import { type DependencyGetter, type DependencyScope, provideWhileAppIsOpen } from '../kernel/scope'
import { defineTexts } from '../kernel/texts'
import { type IncomingLink, type IncomingLinkOrigin, incomingLinks } from '../platform/incoming_links'
import { AppLifeCycle } from '../platform/life_cycle'
import { ChannelProvider } from '../platform/native_app_bridge'
import { homeLayoutRoute } from './home/home_layout_route'

const files = import.meta.glob<readonly DeepLinkHandler[]>('../features/*/deep_link_handlers.ts', {
  import: 'deepLinkHandlers',
})

const lateLinkRoute = defineRoute<() => void>('/home/late_link', () => import('./failed_link_page'))

const texts = defineTexts({
  linkUnknown: 'This link doesn’t lead anywhere in the app.',
  linkWaits: 'Log in to open the link.',
  linkWaitsForSignUp: 'Finish signing up to open the link.',
})

/** Parameters that mail services and social networks add to links, to count how often they are opened. */
const trackingParameters =
  /^utm_|clk?id$|^_gl$|^mc_[ce]id$|^_hs(enc|mi)$|^mkt_tok$|^igsh(id)?$|^mibextid$|^gad_|^[gw]braid$/i

/**
 * If the server refuses the session within this time after a link was opened, the link is opened again after the next
 * sign-in.
 */
const sessionCheckMs = 60_000

const dependenciesOf = (get: DependencyGetter) => ({
  router: get(Router),
  feedback: get(Feedback),
  lifeCycle: get(AppLifeCycle),
  channel: get(ChannelProvider),
  mode: get(SpecialModeUseCase).mode,
  sessionEnded: get(SessionEndNotifier).ended,
})

/**
 * Opens links that lead to a page of the app, also those of tapped notifications. A link waits until the user is signed
 * in, the home page is open and the app is in the foreground. Only the latest link is kept: it closes the questions of
 * the previous one, as if the user had canceled them.
 */
export class LinkAndNotificationOpener {
  static readonly provided = provideWhileAppIsOpen(get => new LinkAndNotificationOpener(dependenciesOf(get)))

  readonly #newest = new BehaviorSubject<IncomingLink | undefined>(undefined)
  #isOpening = false
  #lastOpened: { readonly link: IncomingLink; readonly atMs: number } | undefined
  /** The dialogs that were already open when the app began to open the last link. */
  #previousDialogs: readonly DialogOrSheet[] = []
  /** The waiting link for which the user was already told to sign in, so that the message appears only once. */
  #announced: IncomingLink | undefined

  constructor(
    private readonly services: ReturnType<typeof dependenciesOf>,
    private readonly incoming: Observable<IncomingLink> = incomingLinks,
    private readonly loadLinks = loadAppLinks,
  ) {}

  /**
   * Handles the link in the page's URL, if there is one, and then resets the URL. From then on, also handles links from
   * other sources, such as the native app.
   */
  start(): void {
    const { pathname, href } = location
    if (pathname.startsWith(urlPathThatOpensApp)) {
      // Only reset the URL. Keep the state of the history entry, in which `BackButtonHandlerStack` stores a number.
      history.replaceState(history.state, '', '/')
      this.follow(href)
    }
    this.incoming.subscribe(({ link, source }) => this.follow(link, source))
    this.services.channel.addHandler({ method: 'handleDeepLink', handle: link => link && this.follow(link) })
    this.services.channel
      .checkInitialDeepLink()
      .catch(error => AppLogger.w(`Failed to check for an initial link: ${error}`))
    this.services.sessionEnded.subscribe(why => why === 'refused' && this.#repeatAfterSignIn())
    const changes = [
      this.#newest,
      this.services.router.pages.pipe(),
      this.services.lifeCycle.state.pipe(),
      this.services.mode.pipe(),
      this.services.feedback.overlays.pipe(),
    ]
    combineLatest(changes).subscribe(() => this.#openWhenReady())
  }

  follow(link: string, source: IncomingLinkOrigin = 'outside'): void {
    AppLogger.i('Deep Link received')
    this.#announced = undefined
    this.#newest.next({ link, source })
  }

  #openWhenReady(): void {
    const { value: pages } = this.services.router.pages
    const home = pages.find(({ route }) => route === homeLayoutRoute)
    if (this.#newest.value === undefined || this.services.lifeCycle.state.value !== 'resumed') return
    const isDemo = this.services.mode.value === 'demo'
    if (isDemo || pages[0]?.path === launchPageRoute.path) this.#askToLogIn(this.#newest.value)
    // If the user signs out before the home page is ready, the link opens after the next sign-in.
    if (!isDemo) void home?.scope.then(scope => this.#openNewest(home, scope))
  }

  async #openNewest(home: PageStackEntry, scope: DependencyScope): Promise<void> {
    const link = this.#newest.value
    if (link === undefined) return
    const { value: dialogs } = this.services.feedback.overlays
    if (this.#isOpening) {
      for (const dialog of dialogs) if (!this.#previousDialogs.includes(dialog)) dialog.close()
      return
    }
    this.#isOpening = true
    this.#previousDialogs = dialogs
    this.#lastOpened = { link, atMs: performance.now() }
    this.#newest.next(undefined)
    const opening = this.#open(link, scope, () => this.services.router.pages.value.includes(home))
    scope.get(AppOpenedByLinkFlag).whenTargetOpened = opening
    await opening
    this.#isOpening = false
    this.#openWhenReady()
  }

  /** Keeps the last link for the next sign-in. The user has already been told to log in. */
  #repeatAfterSignIn(): void {
    if (this.#newest.value || !this.#lastOpened) return
    const { link, atMs } = this.#lastOpened
    if (performance.now() - atMs > sessionCheckMs) return
    this.#announced = link
    this.#newest.next(link)
  }

  #askToLogIn(link: IncomingLink): void {
    if (this.#announced === link) return
    this.#announced = link
    const isSigningUp = this.services.router.pages.value.at(-1)?.path === accountCreationRoute.path
    this.services.feedback.showMessage(isSigningUp ? texts.linkWaitsForSignUp : texts.linkWaits, { staticText: true })
  }

  async #open({ link, source }: IncomingLink, home: DependencyScope, isHomeOpen: () => boolean): Promise<void> {
    const url = parseLink(link)
    // Ignore short links of the attribution service, which tracks how users find the app. The service itself looks up
    // where a short link leads, and then passes the full link to the app.
    if (url?.hostname === appBuildTimeSettings.attributionLinkHost) return
    home.get(AppOpenedByLinkFlag).hasOpenedApp = true
    // While the link's target is loading, the home may close, because the session ends or the app needs an update. The
    // target must not cover the page that is open then.
    const get: DependencyGetter = key => {
      if (!isHomeOpen()) throw new AppFailure('cancelled', 'The home page has closed')
      return home.get(key)
    }
    try {
      const handlers = url ? await this.loadLinks() : []
      for (const handler of handlers) {
        const found = url && handler.find(url)
        if (found !== undefined) return await handler.open(get, found, source)
      }
      AppLogger.e('Deep link parsing failed')
      this.services.feedback.showMessage(texts.linkUnknown, { type: 'error', staticText: true })
    } catch (error) {
      AppLogger.w(`A link didn't open: ${error}`)
      // The user sees why the home has closed.
      if (!isHomeOpen()) return
      const { kind } = AppFailure.from(error)
      if (kind === 'refused' || kind === 'cancelled') this.services.feedback.showFailure(error, commonTexts.linkFailed)
      else home.get(LinkedPageOpener).show(lateLinkRoute, () => this.follow(link, source))
    } finally {
      this.services.channel
        .clearDeepLink()
        .catch(error => AppLogger.w(`Failed to clear the link in the native app: ${error}`))
    }
  }
}

function parseLink(link: string): URL | undefined {
  if (!URL.canParse(link)) return undefined
  const url = new URL(link)
  for (const name of [...url.searchParams.keys()]) if (trackingParameters.test(name)) url.searchParams.delete(name)
  return url
}

async function loadAppLinks(): Promise<readonly DeepLinkHandler[]> {
  return (await Promise.all(Object.values(files).map(load => load()))).flat()
}
