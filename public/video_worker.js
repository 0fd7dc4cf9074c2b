// Lets `<video>` play from the media host, which wants a header that `<video>` can't send. Nothing else is touched.

const videoPath = '/video'

self.addEventListener('install', event => {
  // Where browsers know this, all other requests go past the worker without waking it.
  event.addRoutes?.({ condition: { not: { urlPattern: { pathname: videoPath } } }, source: 'network' })
  self.skipWaiting()
})

// The first video is wanted by a page that was there before the worker.
self.addEventListener('activate', event => event.waitUntil(self.clients.claim()))
self.addEventListener('message', event => event.waitUntil(self.clients.claim()))

self.addEventListener('fetch', event => {
  const { origin, pathname, searchParams } = new URL(event.request.url)
  if (origin !== self.location.origin || pathname !== videoPath) return
  event.respondWith(play(event, searchParams.get('source') ?? ''))
})

async function play({ clientId, request }, source) {
  const client = await self.clients.get(clientId)
  if (!client) return new Response(null, { status: 403 })
  const token = await askForToken(client, { source })
  const answer = await load(source, token, request)
  if (answer.status !== 401 && answer.status !== 403) return answer
  return load(source, await askForToken(client, { source, refused: token }), request)
}

/** The worker keeps no token: the page knows the present one, and which addresses may see it. */
function askForToken(client, question) {
  return new Promise(resolve => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = ({ data }) => resolve(data)
    client.postMessage(question, [port2])
  })
}

function load(source, token, { headers, signal }) {
  if (!token) return new Response(null, { status: 403 })
  const range = headers.get('range')
  return fetch(source, { headers: { authorization: `Bearer ${token}`, ...(range ? { range } : {}) }, signal })
}
