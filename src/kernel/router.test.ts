/*
 * Drives Router with real page entries and dependency scopes, while the pages themselves render
 * nothing. Before each test a new router navigates to the list page, which also opens the home
 * layout around it, so a test starts with two entries in `pages` but one in `paths`. The stack
 * changes synchronously, whereas scopes and results arrive through promises. That is why the tests
 * read paths directly but await scopes, results and some disposals.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { BackButtonHandlerStack } from './back_button'
import { defineLayoutRoute, defineRoute } from './route'
import { Router } from './router'
import { DependencyScope, provideWhileFlowIsOpen } from './scope'

class Notes {
  readonly dispose = vi.fn()
}

const Page = () => null
const home = defineLayoutRoute('/home', async () => ({
  default: Page,
  registerPageDependencies: scope => scope.bind(Notes, () => new Notes()),
}))
/**
 * The trailing slash matters: './edit' is appended after the opener's last slash, giving
 * '/home/list/edit'. Without it the result would be '/home/edit'.
 */
const listRoute = defineRoute('/home/list/', async () => ({ default: Page }), { layoutPath: '/home' })
const otherTabRoute = defineRoute('/home/other', async () => ({ default: Page }), { layoutPath: '/home' })
const editRoute = defineRoute<{ name: string }, string>('./edit', async () => ({
  default: Page,
  registerPageDependencies: (scope, { name }) => scope.bind(Notes, () => Object.assign(new Notes(), { name })),
}))
const confirmRoute = defineRoute<undefined, string>('/confirm', async () => ({ default: Page }))
/**
 * Has no `layoutPath`, so navigating here closes the home layout too.
 */
const signedOutRoute = defineRoute('/launch', async () => ({ default: Page }))

let back: BackButtonHandlerStack
let router: Router

beforeEach(() => {
  back = new BackButtonHandlerStack()
  router = new Router(new DependencyScope('root'), back, [home])
  router.navigate(listRoute)
})

/**
 * Waits until the top page's code has loaded. The scope of a page that fails to load stays pending
 * until a retry succeeds.
 */
const topScope = async () => router.pages.value.at(-1)?.scope

describe('Router', () => {
  it('returns a page’s result to its opener, or undefined when the user goes back', async () => {
    const first = router.push(editRoute, { name: 'a' })
    expect(router.currentRoutePath).toBe('/home/list/edit')
    router.pop('saved')
    expect(await first).toBe('saved')

    const second = router.push(editRoute, { name: 'b' })
    // The handler that the router added for this page calls `maybePop` without a result, hence the
    // undefined below.
    back.press()
    expect(await second).toBeUndefined()
    expect(router.currentRoutePath).toBe('/home/list/')
  })

  it('passes the waiting opener on to the page that replaces another one', async () => {
    const settled = vi.fn()
    void router.push(editRoute, { name: 'a' }).then(settled)
    router.replace(confirmRoute)
    // One microtask is enough for `settled` to run if `replace` had resolved the opener's promise.
    await Promise.resolve()
    expect(settled).not.toHaveBeenCalled()
    router.pop('V')
    await vi.waitFor(() => expect(settled).toHaveBeenCalledExactlyOnceWith('V'))
  })

  it('closes a finished page below another one when the user returns to it', async () => {
    const edited = router.push(editRoute, { name: 'a' })
    // The stack is layout, list, edit here, so the last two entries are list and edit.
    const [, edit] = router.pages.value.slice(-2)
    if (!edit) throw new Error('The page isn’t open')
    void router.push(confirmRoute)
    router.closeFinished(edit, 'late')
    expect(router.currentRoutePath).toBe('/confirm')
    router.pop()
    // Popping the confirm page only uncovers the finished one, which closes in a timeout. Awaiting
    // its result therefore has to come before checking the path.
    expect(await edited).toBe('late')
    expect(router.currentRoutePath).toBe('/home/list/')
  })

  it('stays on a page whose guard refuses to leave', async () => {
    void router.push(editRoute, { name: 'a' })
    const page = router.pages.value.at(-1)
    if (!page) throw new Error('no page')
    page.leaveGuard = async result => result === 'force'
    expect(await router.maybePop()).toBe(false)
    expect(router.currentRoutePath).toBe('/home/list/edit')
    expect(await router.maybePop('force')).toBe(true)
  })

  it('nests a page’s scope in that of the page below, and disposes it with the page', async () => {
    void router.push(editRoute, { name: 'a' })
    const notes = (await topScope())?.get(Notes)
    void router.push(confirmRoute)
    // The confirm page registers nothing, so it uses the edit page's scope itself. Only the edit
    // page owns that scope, which is why closing both disposes `Notes` once.
    expect((await topScope())?.get(Notes)).toBe(notes)
    router.popUntil(path => path === '/home/list/')
    expect(notes?.dispose).toHaveBeenCalledOnce()
  })

  it('keeps the layout’s scope while its pages change, and disposes it with the last one', async () => {
    const kept = (await topScope())?.get(Notes)
    const waiting = router.push(confirmRoute)
    // Both tabs name the same layout, so its entry is kept and only the pages above it close. The
    // waiting opener gets undefined.
    router.navigate(otherTabRoute)
    expect(await waiting).toBeUndefined()
    expect((await topScope())?.get(Notes)).toBe(kept)
    expect(router.paths).toEqual(['/home/other'])

    router.navigate(signedOutRoute)
    expect(kept?.dispose).toHaveBeenCalledOnce()
    router.navigate(listRoute)
    expect((await topScope())?.get(Notes)).not.toBe(kept)
  })

  it('keeps the instances of a flow while its pages replace each other, and disposes them with the last one', async () => {
    // Flows are compared by identity, so every step has to carry this same object.
    const adding = { name: 'adding' }
    class Draft {
      static readonly provided = provideWhileFlowIsOpen(adding, () => new Draft())
      readonly dispose = vi.fn()
    }
    const step = (name: string) => defineRoute(name, async () => ({ default: Page }), { flow: adding })
    const drafts = async () => (await topScope())?.get(Draft)
    const added = router.push(step('/add/scan'))
    const draft = await drafts()
    // The new page joins the flow through the page it replaces, and the next one through the page
    // below it. At no point is the flow without a page, so its scope survives.
    router.replace(step('/add/name'))
    void router.push(step('/add/place'))
    expect(await drafts()).toBe(draft)
    // The name page is now the flow's lowest one. It took over the scan page's opener, so closing
    // it resolves `added`.
    router.finishFlow(adding, 'added')
    expect([await added, router.paths]).toEqual(['added', ['/home/list/']])
    // A flow's scope is disposed in a promise callback, after the stack has already changed.
    await vi.waitFor(() => expect(draft?.dispose).toHaveBeenCalledOnce())
    void router.push(step('/add/scan'))
    expect(await drafts()).not.toBe(draft)
  })

  it('never closes the lowest page', () => {
    const [, lowest] = router.pages.value
    void router.push(confirmRoute)
    // With layout, list and confirm open, the first call cuts the stack at index 2 and closes only
    // confirm. In the second, index 2 equals the length, so nothing happens.
    for (let times = 0; times < 2; times++) if (lowest) router.close(lowest)
    expect(router.paths).toEqual(['/home/list/'])
  })

  it('leaves the back button to the phone on the last page', async () => {
    back.press()
    expect(await router.maybePop()).toBe(false)
    expect(router.currentRoutePath).toBe('/home/list/')
  })

  it('disposes the instances of a page that failed to open, and creates new ones on retry', async () => {
    const made: Notes[] = []
    const makeOther = vi.fn().mockImplementationOnce(() => {
      throw new Error('not yet')
    })
    const registerPageDependencies = (scope: DependencyScope) => {
      scope.bind(Notes, () => {
        made.push(new Notes())
        return made.at(-1) as Notes
      })
      scope.bind(BackButtonHandlerStack, makeOther)
      // `Notes` has to be created before the next line throws, or the failed attempt would leave
      // no instance to dispose.
      scope.get(Notes)
      scope.get(BackButtonHandlerStack)
    }
    void router.push(defineRoute('/fragile', async () => ({ default: Page, registerPageDependencies })))
    const page = router.pages.value.at(-1)
    await vi.waitFor(() => expect(page?.state.value.status).toBe('failed'))
    expect(made[0]?.dispose).toHaveBeenCalledOnce()
    await page?.load()
    expect(page?.state.value.status).toBe('ready')
    // The first attempt's instance was disposed once, and the retry's is still in use.
    expect(made.map(({ dispose }) => dispose.mock.calls.length)).toEqual([1, 0])
  })

  it('retries a page whose code failed to load', async () => {
    // The retry reaches this mock again only because `defineRoute` forgets a rejected load; a
    // successful one stays cached.
    const load = vi.fn().mockRejectedValueOnce(new Error('offline')).mockResolvedValue({ default: Page })
    void router.push(defineRoute('/late', load))
    const page = router.pages.value.at(-1)
    await vi.waitFor(() => expect(page?.state.value.status).toBe('failed'))
    await page?.load()
    expect(page?.state.value.status).toBe('ready')
  })
})
