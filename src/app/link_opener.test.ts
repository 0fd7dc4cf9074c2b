import { BehaviorSubject } from 'rxjs'
import { expect, it, vi } from 'vitest'
import { appLink } from '../domain/home/app_link'
import { Scope } from '../kernel/scope'
import type { LifeCycleState } from '../platform/life_cycle'
import { homeShell } from './home/home_shell'
import { LinkOpener } from './link_opener'

vi.stubGlobal('location', { pathname: '/', href: 'http://app/' })

it('keeps the newest link until the home is open and the app in front', async () => {
  const pages = new BehaviorSubject<readonly object[]>([{ route: 'launch' }])
  const state = new BehaviorSubject<LifeCycleState>('paused')
  const [showMessage, showFailure, opened] = [vi.fn(), vi.fn(), vi.fn()]
  const channel = { addHandler: vi.fn(), checkInitialDeepLink: async () => false, clearDeepLink: vi.fn(async () => {}) }
  const links = [
    appLink({
      find: ({ hostname, pathname }) => (hostname === 'deer' ? pathname.slice(1) : undefined),
      open: (_, name) => {
        if (name === 'broken') throw new Error('on purpose')
        opened(name)
      },
    }),
  ]
  const opener = new LinkOpener({ pages } as never, { showMessage, showFailure }, { state }, channel, async () => links)
  opener.start()
  for (const link of ['app://deer/old', 'app://deer/new']) opener.follow(link)
  pages.next([{ route: homeShell, scope: Promise.resolve(new Scope('home', new Scope('app'), 'home')) }])
  await vi.waitFor(() => expect(pages.value).toHaveLength(1))
  expect(opened).not.toHaveBeenCalled()
  state.next('resumed')
  await vi.waitFor(() => expect(opened.mock.calls).toEqual([['new']]))
  expect(channel.clearDeepLink).toHaveBeenCalledOnce()

  // One that nobody knows, or that fails, says so, and the next one opens.
  opener.follow('app://moose/1')
  await vi.waitFor(() => expect(showMessage).toHaveBeenCalledOnce())
  opener.follow('app://deer/broken')
  await vi.waitFor(() => expect(showFailure).toHaveBeenCalledOnce())
  opener.follow('app://deer/next')
  await vi.waitFor(() => expect(opened).toHaveBeenLastCalledWith('next'))
})
