// Service worker of the app: caches its own files so that it opens without a network, lets `<video>` play from the
// media host, and shows notifications. Requests to other hosts bypass it.

/** Set by `files.js`, which the build creates: the files of this version. Undefined on the development server. */
self.appVersion = undefined
try {
  importScripts('/files.js')
} catch {
  // Without `files.js`, all files come over the network.
}

const videoPath = '/video'
const cachePrefix = 'app-'
/** More than one version, because a window that stays open for long still requests the files of its own. */
const maxVersions = 3
/**
 * A cache has this entry once it contains all files of its version. The newest version has the highest number in it.
 */
const completeMarkPath = '/complete'
const hashesPath = '/signs'
const parallelDownloads = 2
/** As long as the page itself would wait for the server. */
const tokenTimeoutMs = 60_000

self.addEventListener('install', event => {
  // In browsers with static routing, requests to other hosts don't start the worker.
  const isOtherHost = { not: { urlPattern: `${self.location.origin}/*` } }
  event.addRoutes?.({ condition: isOtherHost, source: 'network' })
  self.skipWaiting()
  if (self.appVersion) event.waitUntil(cacheFiles(self.appVersion))
})

// Takes control of open pages: the first video may be requested by a page that is older than the worker.
self.addEventListener('activate', event => event.waitUntil(Promise.all([self.clients.claim(), deleteOldVersions()])))
self.addEventListener('message', event => {
  const { notification, runningScript } = event.data
  if (runningScript) event.waitUntil(reportOtherVersion(runningScript, event.ports[0]))
  else if (notification) event.waitUntil(showNotification(notification))
  else if (event.data === 'opened') sendPendingLink(event.source)
  else event.waitUntil(event.data === 'keep the rest' ? cacheLaterFiles(self.appVersion) : self.clients.claim())
})

self.addEventListener('push', event => event.waitUntil(showPush(event)))
self.addEventListener('notificationclick', event => {
  event.notification.close()
  event.waitUntil(openLink(event.notification.data))
})

self.addEventListener('fetch', event => {
  const { request } = event
  const { origin, pathname, searchParams } = new URL(request.url)
  if (origin !== self.location.origin || request.method !== 'GET') return
  // Navigations come first: content from another host must never open as a page of the app.
  if (request.mode === 'navigate') event.respondWith(openApp(request))
  else if (pathname === videoPath) event.respondWith(play(event, searchParams.get('source') ?? ''))
  else if (pathname.startsWith('/assets/') || pathname === '/icon.svg') event.respondWith(findFile(request))
})

/**
 * Caches the files of a version, and marks it as complete when all of them have arrived. Until then the previous
 * version is opened. Only changed files are downloaded.
 */
async function cacheFiles({ name, files, later }) {
  const cache = await caches.open(cachePrefix + name)
  const { cacheFile, cachedPaths } = await prepareCaching(cache, { ...files, ...later })
  const remaining = Object.keys(files).values()
  const cacheOneByOne = async () => {
    for (const file of remaining) {
      // Assets never change, and the page may have just loaded some of them. So the browser's cache can provide them.
      await cacheFile(file, { cache: isAsset(file) ? 'default' : 'no-cache', priority: 'low' })
    }
  }
  // Not all at once: that would slow down the page that the user opens meanwhile.
  await Promise.all(Array.from({ length: parallelDownloads }, cacheOneByOne))
  // What opened without a connection before the update, such as the map, has to open afterwards, too.
  const cachedNames = new Set(cachedPaths.map(nameInAllVersions))
  for (const file of Object.keys(later).filter(file => cachedNames.has(nameInAllVersions(file)))) {
    await cacheFile(file, { priority: 'low' }).catch(error => {
      // With a full storage, no new version would ever open. It opens without this file instead.
      if (error.name !== 'QuotaExceededError') throw error
    })
  }
  // Not the current time: if the phone's clock was ahead when it cached a version, newer ones would never be opened.
  const [newest] = await completeVersions()
  await cache.put(completeMarkPath, new Response(String((newest?.order ?? 0) + 1)))
}

/**
 * Caches large files, such as those of the map, before they are needed: their first use may be outdoors without a
 * connection.
 */
async function cacheLaterFiles({ name, files, later } = { later: {} }) {
  const cache = await caches.open(cachePrefix + name)
  const { cacheFile } = await prepareCaching(cache, { ...files, ...later })
  for (const file of Object.keys(later)) {
    // One after the other and with low priority, so that they don't delay requests that the user waits for.
    if (!(await cache.match(file))) await cacheFile(file, { priority: 'low' })
  }
}

/**
 * Resolves with the paths of all cached files, and with a function that caches one file. If any cached version has a
 * file with the same hash, it is copied from there.
 */
async function prepareCaching(cache, hashes) {
  const cachedPaths = []
  const fileByHash = new Map()
  for (const name of await caches.keys()) {
    if (!name.startsWith(cachePrefix)) continue
    const version = await caches.open(name)
    const versionHashes = (await (await version.match(hashesPath))?.json()) ?? {}
    // An interrupted download leaves hashes of files that aren't there.
    for (const { url } of await version.keys()) {
      const { pathname } = new URL(url)
      cachedPaths.push(pathname)
      if (versionHashes[pathname]) fileByHash.set(versionHashes[pathname], pathname)
    }
  }
  await cache.put(hashesPath, new Response(JSON.stringify(hashes)))
  const cacheFile = async (file, options) => {
    const identicalFile = fileByHash.get(hashes[file])
    const copy = identicalFile && (await caches.match(identicalFile))
    // A new response has no URL. With the old one, a script's relative imports would load the other version's files.
    const response = copy ? new Response(copy.body, copy) : await download(file, options)
    if (!response.ok) throw new Error(`${file}: ${response.status}`)
    if (file === '/' && !(await isPageOfVersion(response.clone(), hashes))) throw new Error('Page of another version')
    if (file !== '/' && isHtml(response)) throw new Error(`${file}: a page came instead`)
    await cache.put(file, response)
  }
  return { cacheFile, cachedPaths }
}

/** A file's name without the version's folder and the hash: `/assets/world-Co7H63r5.tiles` is `world.tiles`. */
const nameInAllVersions = path => path.replace(/^.*\//, '').replace(/-[\w-]{8}(?=\.\w+$)/, '')

/**
 * Whether the page loads scripts of this version. During a deployment, the host may already have the new `files.js`,
 * but still the old page. The installation then fails, and the browser tries again at the next start.
 */
async function isPageOfVersion(response, files) {
  const scripts = Object.keys(files).filter(file => file.endsWith('.js'))
  const html = await response.text()
  return scripts.length === 0 || scripts.some(script => html.includes(script))
}

const isAsset = path => path.startsWith('/assets/')
const isHtml = ({ headers }) => headers.get('content-type')?.startsWith('text/html') === true

/**
 * Loads a file. If an asset is missing, requests it again without the browser's cache: the host may have had it only
 * later, and browsers may cache the first response for a year. Some hosts respond with a page if a file is missing.
 */
async function download(file, options) {
  const response = await fetch(file, options)
  const isMissing = isAsset(new URL(response.url).pathname) && (!response.ok || isHtml(response))
  return isMissing ? fetch(file, { ...options, cache: 'reload' }) : response
}

/** The completely cached versions, newest first. */
async function completeVersions() {
  const versions = []
  for (const name of await caches.keys()) {
    if (!name.startsWith(cachePrefix)) continue
    const cache = await caches.open(name)
    const mark = await cache.match(completeMarkPath)
    if (mark) versions.push({ name, cache, order: Number(await mark.text()) })
  }
  return versions.sort((a, b) => b.order - a.order)
}

/** Tells a page whether a reload would open another version than the one whose script it runs. */
async function reportOtherVersion(runningScript, port) {
  const [newest] = await completeVersions()
  const html = await (await newest?.cache.match('/'))?.text()
  port.postMessage(html !== undefined && !html.includes(new URL(runningScript).pathname))
}

async function deleteOldVersions() {
  const recent = new Set((await completeVersions()).slice(0, maxVersions).map(({ name }) => name))
  const names = (await caches.keys()).filter(name => name.startsWith(cachePrefix) && !recent.has(name))
  await Promise.all(names.map(name => caches.delete(name)))
}

/**
 * Opens the newest cached version, also for links into the app. After a restart, some iPhones can't read their caches: the
 * app then opens over the network, here and in `findFile`.
 */
async function openApp(request) {
  const { pathname } = new URL(request.url)
  const isApp = pathname === '/' || pathname.startsWith('/open-app')
  const [newest] = isApp ? await completeVersions().catch(() => []) : []
  return (await newest?.cache.match('/').catch(() => {})) ?? fetch(request)
}

/** Returns a file from the cache. Files that weren't cached ahead are cached on first use. */
async function findFile(request) {
  const cached = await caches.match(request.url).catch(() => {})
  if (cached) return cached
  const response = await download(request)
  const isFile = response.status === 200 && !isHtml(response)
  const [newest] = isFile ? await completeVersions().catch(() => []) : []
  if (newest) await newest.cache.put(request.url, response.clone()).catch(() => {})
  return response
}

async function play({ clientId, request }, source) {
  const client = await self.clients.get(clientId)
  if (!client) return new Response(null, { status: 403 })
  const token = await askForToken(client, { source })
  const response = await load(source, token, request)
  if (response.status !== 401 && response.status !== 403) return response
  return load(source, await askForToken(client, { source, refused: token }), request)
}

/**
 * Asks the page for the access token, since the worker stores none. The page knows the current token and which URLs may
 * receive it. Resolves with undefined if the page doesn't respond in time, for example because it was closed.
 */
function askForToken(client, message) {
  return new Promise(resolve => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = ({ data }) => resolve(data)
    client.postMessage(message, [port2])
    setTimeout(resolve, tokenTimeoutMs)
  })
}

function load(source, token, { headers, signal }) {
  if (!token) return new Response(null, { status: 403 })
  const range = headers.get('range')
  return fetch(source, { headers: { authorization: `Bearer ${token}`, ...(range ? { range } : {}) }, signal })
}

/** Browsers require a notification for each push message, whatever its format. */
function readPush(data) {
  try {
    const { title, body, link } = data.json()
    if (typeof title === 'string') return { title, body, link }
  } catch {
    // The message is plain text.
  }
  return { title: 'Quarrow Cam', body: data?.text() ?? '' }
}

async function showPush({ data }) {
  for (const page of await openPages()) page.postMessage({ pushed: true })
  await showNotification(readPush(data))
}

/**
 * Several open windows may request the same notification: with the same tag, one replaces the other. Shows nothing if
 * the user hasn't allowed notifications.
 */
async function showNotification({ title, body = '', link }) {
  const tag = link ?? `${title} ${body}`
  await self.registration.showNotification(title, { body, icon: '/icon_192.png', data: link, tag }).catch(() => {})
}

/** The link of a tapped notification, until the window that was opened for it asks for the link. */
let pendingLink

/**
 * Sends the link to the open window that was used last. If there is none, opens the app without the link in its URL: a
 * URL that any website can open must not trigger anything.
 */
async function openLink(link) {
  const [page] = await openPages()
  if (!page) {
    pendingLink = link
    return self.clients.openWindow('/')
  }
  if (link) page.postMessage({ link })
  await page.focus().catch(() => {})
}

function sendPendingLink(page) {
  if (pendingLink) page.postMessage({ link: pendingLink })
  pendingLink = undefined
}

const openPages = () => self.clients.matchAll({ type: 'window', includeUncontrolled: true })
