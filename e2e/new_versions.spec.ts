import { readFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, type Page, test } from '@playwright/test'

// Tests which files a phone downloads when there is a new version. Uses the app's service worker with a tiny example
// app.

const page = (version: string) => `<script type="module" src="/assets/${version}/app.js"></script>`
const versions = {
  one: { 'app.js': `import { word } from './page.js'; document.title = word`, 'page.js': `export const word = 'Deer'` },
  two: { 'app.js': `import { word } from './page.js'; document.title = word`, 'page.js': `export const word = 'Hogs'` },
}
/** Files that a version only downloads ahead if the previous one had them. */
const largeFiles = (version: string) => ({
  [`/assets/map-${version}12345.js`]: `/* ${version} ${'deer '.repeat(400_000)} */`,
  [`/assets/${version}/scanner.js`]: `/* ${version} */`,
  [`/assets/${version}/world.tiles`]: 'the same in all versions',
})

/** Starts a web server that only serves the version that was published last. */
async function startHost() {
  let version: keyof typeof versions = 'one'
  let pageVersion: keyof typeof versions = version
  const requestedPaths: string[] = []
  const missingPaths = new Set<string>()
  const lateFiles = new Map<string, string>()
  const worker = await readFile('public/worker.js', 'utf8')
  const server = createServer(({ url = '' }, response) => {
    requestedPaths.push(url)
    const files = Object.entries(versions[version]).map(([name, code]) => [`/assets/${version}/${name}`, code] as const)
    const later = Object.entries(largeFiles(version))
    const hashes = Object.fromEntries(later.map(([path, code]) => [path, code.slice(0, 10)]))
    const appVersion = { name: version, files: { '/': '', ...Object.fromEntries(files) }, later: hashes }
    const scripts = new Map([
      ...lateFiles,
      ...later,
      ['/worker.js', worker],
      ['/files.js', `self.appVersion = ${JSON.stringify(appVersion)}`],
      ...files,
    ])
    const cacheControl = url.startsWith('/assets/') ? 'max-age=31536000, immutable' : 'no-cache'
    const respond = (status: number, type: string, body: string) =>
      response.writeHead(status, { 'content-type': type, 'cache-control': cacheControl }).end(body)
    const script = scripts.get(url)
    if (missingPaths.has(url)) respond(404, 'text/plain', 'Not found')
    else if (script !== undefined) respond(200, 'text/javascript', script)
    // Like many hosts, responds with the page to all unknown paths.
    else respond(200, 'text/html', page(pageVersion))
  })
  await new Promise<void>(resolve => server.listen(0, 'localhost', resolve))
  return {
    url: `http://localhost:${(server.address() as AddressInfo).port}/`,
    /** During a deployment, the host may already have the new files, but still the old page. */
    publish: (next: keyof typeof versions, nextPage = next) => {
      version = next
      pageVersion = nextPage
      requestedPaths.length = 0
    },
    addFile: (path: string, code: string) => lateFiles.set(path, code),
    requestedPaths,
    missingPaths,
    stop: () => server.close(),
  }
}

const cacheVersion = (page: Page, version: string) =>
  page.evaluate(async version => {
    const registration = await navigator.serviceWorker.register('/worker.js', { updateViaCache: 'none' })
    await registration.update()
    while (!(await (await caches.open(`app-${version}`)).match('/complete'))) {
      await new Promise(resolve => setTimeout(resolve, 50))
    }
  }, version)

/** Looks for a new version. Resolves with the state of its service worker, which is `redundant` if it isn't complete. */
const tryToInstall = (page: Page) =>
  page.evaluate(async () => {
    const registration = await navigator.serviceWorker.ready
    await registration.update()
    const worker = registration.installing
    while (worker?.state === 'installing') await new Promise(resolve => setTimeout(resolve, 50))
    return worker?.state
  })

test('downloads only changed files, and runs each version with its own files', async ({ page, context }) => {
  const { url, publish, requestedPaths, stop } = await startHost()
  await page.goto(url)
  await cacheVersion(page, 'one')
  publish('two')
  await cacheVersion(page, 'two')
  expect(requestedPaths.filter(path => path !== '/worker.js' && path !== '/files.js').sort()).toEqual([
    '/',
    '/assets/two/page.js',
  ])
  stop()
  await context.setOffline(true)
  await page.reload()
  await expect(page).toHaveTitle('Hogs')
})

test('without a connection, a new version opens the same large files as the previous one', async ({
  page,
  context,
}) => {
  const { url, publish, missingPaths, requestedPaths, stop } = await startHost()
  await page.goto(url)
  await cacheVersion(page, 'one')
  await page.reload()
  const load = (path: string) =>
    page.evaluate(async path => (await fetch(path).catch(() => undefined))?.ok === true, path)
  expect(await load('/assets/map-one12345.js')).toBe(true)
  expect(await load('/assets/one/world.tiles')).toBe(true)
  publish('two')
  missingPaths.add('/assets/map-two12345.js')
  expect(await tryToInstall(page)).toBe('redundant')
  missingPaths.clear()
  await cacheVersion(page, 'two')
  expect(requestedPaths.filter(path => /tiles|page\.js/.test(path))).toEqual(['/assets/two/page.js'])
  stop()
  await context.setOffline(true)
  await page.reload()
  await expect(page).toHaveTitle('Hogs')
  expect(await load('/assets/map-two12345.js')).toBe(true)
  expect(await load('/assets/two/world.tiles')).toBe(true)
  expect(await load('/assets/two/scanner.js')).toBe(false)
})

test('opens a new version without its large files if the storage is full', async ({ page, context }) => {
  const { url, publish, stop } = await startHost()
  await page.goto(url)
  await cacheVersion(page, 'one')
  await page.reload()
  await page.evaluate(async () => (await fetch('/assets/map-one12345.js')).text())
  publish('two')
  const { usage = 0 } = await page.evaluate(() => navigator.storage.estimate())
  const browser = await context.newCDPSession(page)
  await browser.send('Storage.overrideQuotaForOrigin', { origin: new URL(url).origin, quotaSize: usage + 500_000 })
  await cacheVersion(page, 'two')
  await page.reload()
  await expect(page).toHaveTitle('Hogs')
  expect(await page.evaluate(async () => Boolean(await caches.match('/assets/map-two12345.js')))).toBe(false)
  stop()
})

test('opens a new version although a date in the future is stored with the previous one', async ({ page }) => {
  const { url, publish, stop } = await startHost()
  await page.goto(url)
  await cacheVersion(page, 'one')
  await page.evaluate(async () => {
    const nextYear = new Response(String(Date.now() + 365 * 24 * 60 * 60_000))
    await (await caches.open('app-one')).put('/complete', nextYear)
  })
  publish('two')
  await cacheVersion(page, 'two')
  await page.reload()
  await expect(page).toHaveTitle('Hogs')
  stop()
})

test('opens the previous version until the new one is complete, and loads a missing file again', async ({ page }) => {
  const { url, publish, missingPaths, stop } = await startHost()
  await page.goto(url)
  await cacheVersion(page, 'one')
  publish('two')
  const missingPath = '/assets/two/page.js'
  missingPaths.add(missingPath)
  expect(await tryToInstall(page)).toBe('redundant')
  await page.reload()
  await expect(page).toHaveTitle('Deer')

  const requestFile = () => page.evaluate(async path => (await fetch(path)).status, missingPath)
  expect(await requestFile()).toBe(404)
  missingPaths.clear()
  expect(await requestFile()).toBe(200)
  await cacheVersion(page, 'two')
  await page.reload()
  await expect(page).toHaveTitle('Hogs')
  stop()
})

test('keeps the previous version while the host still has its page', async ({ page }) => {
  const { url, publish, stop } = await startHost()
  await page.goto(url)
  await cacheVersion(page, 'one')
  publish('two', 'one')
  expect(await tryToInstall(page)).toBe('redundant')
  await page.reload()
  await expect(page).toHaveTitle('Deer')
  publish('two')
  await cacheVersion(page, 'two')
  await page.reload()
  await expect(page).toHaveTitle('Hogs')
  stop()
})

test('loads a file again for which the host has sent a page', async ({ page }) => {
  const { url, addFile, stop } = await startHost()
  await page.goto(url)
  await cacheVersion(page, 'one')
  await page.reload()
  const load = (path: string) =>
    page.evaluate(async path => ((await (await fetch(path)).text()).startsWith('<') ? 'page' : 'file'), path)
  expect(await load('/assets/late.js')).toBe('page')
  addFile('/assets/late.js', 'export default 1')
  expect(await load('/assets/late.js')).toBe('file')
  stop()
})

test('opens over the network if the phone can’t read its caches', async ({ page, context }) => {
  const { url, stop } = await startHost()
  await page.goto(url)
  await cacheVersion(page, 'one')
  await page.reload()
  await context.serviceWorkers()[0]?.evaluate(() => {
    const fail = () => Promise.reject(new DOMException('Failed to open the cache', 'UnknownError'))
    Object.assign(CacheStorage.prototype, { match: fail, open: fail })
  })
  await page.evaluate(() => (document.title = ''))
  await page.reload()
  await expect(page).toHaveTitle('Deer')
  stop()
})
