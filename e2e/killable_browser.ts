import { mkdtemp, readlink, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type BrowserContext, chromium, type Page } from '@playwright/test'
import { test as base, cloud, expect, preparePage } from './app'
import { cachePageOnlyCookie, chromiumOptions } from './chromium'

/**
 * A browser whose processes can be ended without warning, as phones do with apps. What the browser hasn't written to
 * the disk is lost then. Closing or reloading a page doesn't show this, because the browser stays open.
 */
interface KillableBrowser {
  /** Starts the browser with the storage that is on the disk. Resolves to its empty page. */
  readonly start: () => Promise<Page>
  readonly kill: () => Promise<void>
}

/** Like the usual `test`, with a `browserOnDisk` in place of `page`. */
export const test = base.extend<{ readonly browserOnDisk: KillableBrowser }>({
  browserOnDisk: async ({ localCloud: { url, mediaUrl }, baseURL, expectedErrors }, use, { project }) => {
    await cloud.reset()
    const { viewport, deviceScaleFactor, hasTouch, isMobile } = project.use
    const folder = await mkdtemp(join(tmpdir(), 'killable_browser_'))
    const errors: (readonly string[])[] = []
    let context: BrowserContext | undefined

    const start = async () => {
      context = await chromium.launchPersistentContext(folder, {
        ...chromiumOptions,
        ...(baseURL && { baseURL }),
        viewport,
        deviceScaleFactor,
        hasTouch,
        isMobile,
      })
      const [name = '', value = ''] = cachePageOnlyCookie.split('=')
      await context.addCookies([{ name, value, url: baseURL ?? '' }])
      await context.addInitScript(
        localCloudOfPage => {
          Object.assign(globalThis, { localCloudOfPage })
          // The user has already seen the app's news. Otherwise, the news would cover the list of cameras.
          if (location.protocol.startsWith('http')) localStorage.setItem('weather_banner', 'false')
        },
        { url, mediaUrl },
      )
      const page = context.pages()[0] ?? (await context.newPage())
      errors.push(preparePage(page))
      return page
    }
    const kill = async () => {
      if (!context) return
      const isClosed = new Promise(resolve => context?.once('close', resolve))
      // The browser's lock file is a link to "<host>-<process ID>". Playwright starts the browser as the leader of a
      // process group, so this also ends its child processes, before they can write anything.
      const lock = await readlink(join(folder, 'SingletonLock'))
      process.kill(-Number(lock.split('-').at(-1)), 'SIGKILL')
      await isClosed
      context = undefined
    }
    await use({ start, kill })
    await context?.close()
    await rm(folder, { recursive: true, force: true })
    expect(errors.flat().filter(error => !expectedErrors.some(pattern => pattern.test(error)))).toEqual([])
  },
})
