// Keeps the app's own files, so that it opens without a network, lets `<video>` play from the media host, and shows
// notifications. Requests to other hosts go past it.

/** Set by the build: what belongs to this version of the app. The development server has none. */
self.appVersion = undefined
try {
  importScripts('/files.js')
} catch {
  // Then every file comes over the network.
}

const videoPath = '/video'
const cachePrefix = 'app-'
/** A window that has long been open still asks for the files of its own version. */
const mostVersions = 3
const doneMark = '/complete'
const signsPlace = '/signs'
const filesAtOnce = 4
/** As long as the page itself would wait for the cloud. */
const tokenWithinMs = 60_000

self.addEventListener('install', event => {
  // Where browsers know this, other hosts are asked without waking the worker.
  const isElsewhere = { not: { urlPattern: `${self.location.origin}/*` } }
  event.addRoutes?.({ condition: isElsewhere, source: 'network' })
  self.skipWaiting()
  if (self.appVersion) event.waitUntil(keepFiles(self.appVersion))
})

// The first video is wanted by a page that was there before the worker.
self.addEventListener('activate', event => event.waitUntil(Promise.all([self.clients.claim(), dropOldVersions()])))
self.addEventListener('message', event => {
  const { notification } = event.data
  if (notification) event.waitUntil(showNotification(notification))
  else if (event.data === 'opened') handOver(event.source)
  else event.waitUntil(event.data === 'keep the rest' ? keepRest(self.appVersion) : self.clients.claim())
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
  // First of all: what another host sends must never open as a page of ours.
  if (request.mode === 'navigate') event.respondWith(openApp(request))
  else if (pathname === videoPath) event.respondWith(play(event, searchParams.get('source') ?? ''))
  else if (pathname.startsWith('/assets/') || pathname === '/icon.svg') event.respondWith(findFile(request))
})

/**
 * A version counts only when all of it has arrived, which its mark says. Until then the last one is opened. Only what has
 * changed since then travels.
 */
async function keepFiles({ name, files }) {
  const cache = await caches.open(cachePrefix + name)
  const keep = await prepareKeeping(cache, files)
  const left = Object.keys(files).values()
  const keepOneByOne = async () => {
    for (const file of left) await keep(file, { cache: 'no-cache', priority: 'low' })
  }
  // All at once would stand in the way of the page that the user opens meanwhile.
  await Promise.all(Array.from({ length: filesAtOnce }, keepOneByOne))
  await cache.put(doneMark, new Response(String(Date.now())))
}

/** What is large, such as the map: outdoors it is wanted for the first time where nothing can be fetched. */
async function keepRest({ name, files, later } = { later: {} }) {
  const cache = await caches.open(cachePrefix + name)
  const keep = await prepareKeeping(cache, { ...files, ...later })
  for (const file of Object.keys(later)) {
    // One after the other, and behind whatever the user waits for.
    if (!(await cache.match(file))) await keep(file, { priority: 'low' })
  }
}

/** Files have a sign of their content: where another version has the same, it is taken from there. */
async function prepareKeeping(cache, signs) {
  const known = new Map()
  for (const name of await caches.keys()) {
    const others = name.startsWith(cachePrefix) && (await (await caches.open(name)).match(signsPlace))
    for (const [file, sign] of others ? Object.entries(await others.json()) : []) if (sign) known.set(sign, file)
  }
  await cache.put(signsPlace, Response.json(signs))
  return async (file, options) => {
    const same = known.get(signs[file])
    const kept = same && (await caches.match(same))
    // Made anew it forgets its address: by that one it would call the files of the other version.
    const answer = kept ? new Response(kept.body, kept) : await fetch(file, options)
    if (!answer.ok) throw new Error(`${file}: ${answer.status}`)
    await cache.put(file, answer)
  }
}

/** The complete ones, the newest first. */
async function completeVersions() {
  const versions = []
  for (const name of await caches.keys()) {
    if (!name.startsWith(cachePrefix)) continue
    const cache = await caches.open(name)
    const mark = await cache.match(doneMark)
    if (mark) versions.push({ name, cache, since: Number(await mark.text()) })
  }
  return versions.sort((a, b) => b.since - a.since)
}

async function dropOldVersions() {
  const kept = new Set((await completeVersions()).slice(0, mostVersions).map(({ name }) => name))
  const names = (await caches.keys()).filter(name => name.startsWith(cachePrefix) && !kept.has(name))
  await Promise.all(names.map(name => caches.delete(name)))
}

/** Links into the app open it as well. */
async function openApp(request) {
  const { pathname } = new URL(request.url)
  const [newest] = pathname === '/' || pathname.startsWith('/open-app') ? await completeVersions() : []
  return (await newest?.cache.match('/')) ?? fetch(request)
}

/** What wasn't fetched ahead stays once it was needed. */
async function findFile(request) {
  const known = await caches.match(request.url)
  if (known) return known
  const answer = await fetch(request)
  const [newest] = answer.status === 200 ? await completeVersions() : []
  if (newest) await newest.cache.put(request.url, answer.clone()).catch(() => {})
  return answer
}

async function play({ clientId, request }, source) {
  const client = await self.clients.get(clientId)
  if (!client) return new Response(null, { status: 403 })
  const token = await askForToken(client, { source })
  const answer = await load(source, token, request)
  if (answer.status !== 401 && answer.status !== 403) return answer
  return load(source, await askForToken(client, { source, refused: token }), request)
}

/** The worker keeps no token: the page knows the present one, and which addresses may see it. It may also have gone. */
function askForToken(client, question) {
  return new Promise(resolve => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = ({ data }) => resolve(data)
    client.postMessage(question, [port2])
    setTimeout(resolve, tokenWithinMs)
  })
}

function load(source, token, { headers, signal }) {
  if (!token) return new Response(null, { status: 403 })
  const range = headers.get('range')
  return fetch(source, { headers: { authorization: `Bearer ${token}`, ...(range ? { range } : {}) }, signal })
}

/** Browsers want to see something for each push, whatever came. */
function readPush(data) {
  try {
    const { title, body, link } = data.json()
    if (typeof title === 'string') return { title, body, link }
  } catch {
    // Words alone.
  }
  return { title: 'Quarrow Cam', body: data?.text() ?? '' }
}

async function showPush({ data }) {
  for (const page of await openPages()) page.postMessage({ pushed: true })
  await showNotification(readPush(data))
}

/** Also for open windows, which may all have heard of it: one replaces the other. Without the user's leave nothing shows. */
async function showNotification({ title, body = '', link }) {
  const tag = link ?? `${title} ${body}`
  await self.registration.showNotification(title, { body, icon: '/icon_192.png', data: link, tag }).catch(() => {})
}

/** Where the tapped notification leads, until the app that it has opened asks for it. */
let waitingLink

/**
 * The app that is open already shows it, and only one of them: the one that the user has looked at last. A closed one is
 * opened without the link: an address that any page can open must start nothing.
 */
async function openLink(link) {
  const [page] = await openPages()
  if (!page) {
    waitingLink = link
    return self.clients.openWindow('/')
  }
  if (link) page.postMessage({ link })
  await page.focus().catch(() => {})
}

function handOver(page) {
  if (waitingLink) page.postMessage({ link: waitingLink })
  waitingLink = undefined
}

const openPages = () => self.clients.matchAll({ type: 'window', includeUncontrolled: true })
