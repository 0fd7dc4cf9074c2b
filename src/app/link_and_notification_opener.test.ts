import { BehaviorSubject, Subject } from 'rxjs'
import { expect, it, vi } from 'vitest'
import { defineDeepLinkHandler } from '../domain/home/deep_link_handler'
import type { SessionEndReason } from '../domain/session/session_end_notifier'
import { AppFailure } from '../kernel/failure'
import { DependencyScope } from '../kernel/scope'
import type { SpecialModeTypeModel } from '../models/demo_mode_state'
import type { IncomingLink } from '../platform/incoming_links'
import type { AppLifeCycleState } from '../platform/life_cycle'
import { homeLayoutRoute } from './home/home_layout_route'
import { LinkAndNotificationOpener } from './link_and_notification_opener'

vi.stubGlobal('location', {
  pathname: '/open-app',
  origin: 'http://app',
  href: 'http://app/open-app?id=older',
})
vi.stubGlobal('history', { replaceState: vi.fn() })

it('keeps the newest link until it can be opened', async () => {
  const pages = new BehaviorSubject<readonly object[]>([{ path: '/launch', route: 'launch' }])
  const mode = new BehaviorSubject<SpecialModeTypeModel>('demo')
  const incoming = new Subject<IncomingLink>()
  const state = new BehaviorSubject<AppLifeCycleState>('paused')
  const [showMessage, showFailure, opened] = [vi.fn(), vi.fn(), vi.fn()]
  const channel = { addHandler: vi.fn(), checkInitialDeepLink: async () => false, clearDeepLink: vi.fn(async () => {}) }
  const links = [
    defineDeepLinkHandler({
      find: ({ hostname, pathname, search }) => (hostname === 'deer' && !search ? pathname.slice(1) : undefined),
      open: (_, name, source) => {
        if (name === 'broken') throw new AppFailure('refused', 'on purpose')
        opened(name, source)
        return name === 'question' ? new Promise<void>(resolve => overlays.next([{ close: resolve }])) : undefined
      },
    }),
  ]
  const overlays = new BehaviorSubject<readonly { close: () => void }[]>([])
  const sessionEnded = new Subject<SessionEndReason>()
  const feedback = { showMessage, showFailure, overlays } as never
  const opener = new LinkAndNotificationOpener(
    { router: { pages }, feedback, lifeCycle: { state }, channel, mode, sessionEnded } as never,
    incoming,
    async () => links,
  )
  opener.start()
  opener.follow('app://deer/old')
  incoming.next({ link: 'app://deer/new', source: 'notification' })
  const home = {
    route: homeLayoutRoute,
    scope: Promise.resolve(new DependencyScope('home', new DependencyScope('app'), 'home')),
  }
  pages.next([home])
  await vi.waitFor(() => expect(pages.value).toHaveLength(1))
  expect(opened).not.toHaveBeenCalled()
  state.next('resumed')
  // The demo has a home page, too, but links can't open anything there.
  expect([opened.mock.calls.length, showMessage.mock.calls.length]).toEqual([0, 1])
  showMessage.mockClear()
  // The session ended before the home page was ready.
  pages.next([{ route: homeLayoutRoute, scope: new Promise(() => {}) }])
  mode.next('none')
  pages.next([home])
  await vi.waitFor(() => expect(opened.mock.calls).toEqual([['new', 'notification']]))
  expect(channel.clearDeepLink).toHaveBeenCalledOnce()

  // An unknown or failing link shows a message, and the next one still opens.
  opener.follow('app://moose/1')
  await vi.waitFor(() => expect(showMessage).toHaveBeenCalledOnce())
  opener.follow('app://deer/broken')
  await vi.waitFor(() => expect(showFailure).toHaveBeenCalledOnce())
  opener.follow('app://deer/next')
  await vi.waitFor(() => expect(opened).toHaveBeenLastCalledWith('next', 'outside'))

  // The newest link closes the question of the previous one.
  opener.follow('app://deer/question')
  await vi.waitFor(() => expect(overlays.value).toHaveLength(1))
  opener.follow('app://deer/newest?utm_source=mail&msclkid=1&_gl=2')
  await vi.waitFor(() => expect(opened).toHaveBeenLastCalledWith('newest', 'outside'))

  // The server refuses the session while the link is opening, so the link opens again after the sign-in.
  opened.mockClear()
  pages.next([{ path: '/launch', route: 'launch' }])
  sessionEnded.next('refused')
  expect(opened).not.toHaveBeenCalled()
  pages.next([home])
  await vi.waitFor(() => expect(opened).toHaveBeenLastCalledWith('newest', 'outside'))
})
