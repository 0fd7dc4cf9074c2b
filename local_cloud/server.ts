import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import { gzipSync } from 'node:zlib'
import { waitMilliseconds } from '../src/utils/wait_milliseconds'
import type { Cloud } from './cloud'
import { getCorsHeaders } from './cross_origin_requests'
import { type Call, Refusal, type Reply } from './family'
import type { Route } from './routes'

/** Serves routes over HTTP like the real server: JSON responses, with CORS headers for pages of other origins. */
export function serve(port: number, cloud: Cloud, routes: readonly Route[]): Promise<Server> {
  const server = createServer((request, response) => {
    handle(request, response, routes, cloud).catch((error: unknown) => {
      console.error('local cloud:', request.method, request.url, error)
      if (!response.headersSent) response.writeHead(500, getCorsHeaders(request))
      response.end()
    })
  })
  // Keeps idle connections open for longer than the default of five seconds. On a busy machine, clients would otherwise
  // send requests on connections that were just closed.
  server.keepAliveTimeout = 60_000
  return new Promise((resolve, reject) => {
    server.once('error', reject)
    // Listens only on this machine, not on the network, because the passwords of the accounts are public.
    server.listen(port, '127.0.0.1', () => resolve(server))
  })
}

async function handle(request: IncomingMessage, response: ServerResponse, routes: readonly Route[], cloud: Cloud) {
  const { method = 'GET', headers } = request
  const url = new URL(request.url ?? '/', 'http://cloud')
  const cors = getCorsHeaders(request)
  if (method === 'OPTIONS') return void response.writeHead(204, cors).end()

  const isControl = url.pathname.startsWith('/control/')
  const fault = isControl ? undefined : cloud.faults.recordRequest(method, url.pathname)
  if (fault?.delayMs) await waitMilliseconds(fault.delayMs)
  const isClosed = request.socket.destroyed
  if (isClosed || fault?.line === 'hang') return
  if (fault?.line === 'wait') await cloud.faults.untilCleared()
  if (fault?.line === 'cut') return void request.socket.destroy()

  if (fault?.line === 'page') {
    return void response.writeHead(200, { ...cors, 'Content-Type': 'text/html' }).end(captivePortalPage)
  }

  const body = await readBody(request)
  const call = { cloud, method, path: url.pathname, query: url.searchParams, headers, body }
  if (fault?.line === 'resent') request.socket.destroy()
  const reply = fault?.status
    ? errorReply(fault.status, fault.code ?? 'FaultOnPurpose', 'on purpose')
    : await answer(routes, call)
  if (fault?.line === 'silent' || fault?.line === 'resent') return
  if (fault?.line === 'lost') return breakOffResponse(response, cors)
  if (fault?.line === 'twice') Object.assign(reply, await answer(routes, call))
  const isJson = reply.body !== undefined && !Buffer.isBuffer(reply.body)
  if (!isJson) return void response.writeHead(reply.status, { ...cors, ...reply.headers }).end(reply.body)
  const text = JSON.stringify(reply.body)
  const isCompressed = text.length > 1000 && headers['accept-encoding']?.includes('gzip')
  const encoding = isCompressed ? { 'Content-Encoding': 'gzip' } : {}
  response.writeHead(reply.status, { ...cors, 'Content-Type': 'application/json', ...encoding, ...reply.headers })
  response.end(isCompressed ? gzipSync(text) : text)
}

const captivePortalPage = '<!doctype html><title>Lodge</title><h1>Welcome to the lodge. Log in for internet.</h1>'

/**
 * Breaks the connection in the middle of the response. The headers are sent first, because the browser would otherwise
 * repeat the request by itself.
 */
function breakOffResponse(response: ServerResponse, headers: Record<string, string>): void {
  response.writeHead(200, { ...headers, 'Content-Type': 'application/json', 'Content-Length': '100' })
  response.write('{', () => setTimeout(() => response.socket?.destroy(), 50))
}

/** Handles a request with the first matching route. Turns a thrown `Refusal` into an error response. */
export async function answer(routes: readonly Route[], call: Omit<Call, 'values'>): Promise<Reply> {
  for (const route of routes) {
    const match = route.method === call.method ? route.pattern.exec(call.path) : null
    if (!match) continue
    const values = Object.entries(match.groups ?? {}).map(([name, value]) => [name, decodeURIComponent(value)])
    try {
      return await route.answer({ ...call, values: Object.fromEntries(values) })
    } catch (error) {
      if (error instanceof Refusal)
        return error.code ? errorReply(error.status, error.code, error.message) : { status: error.status }
      throw error
    }
  }
  return errorReply(404, 'NotFound', `${call.method} ${call.path}`)
}

const errorReply = (status: number, code: string, message: string): Reply => ({
  status,
  body: { errors: [{ code, message }] },
})

async function readBody(request: IncomingMessage): Promise<unknown> {
  const chunks: Buffer[] = []
  for await (const chunk of request) chunks.push(chunk as Buffer)
  const bytes = Buffer.concat(chunks)
  if (request.headers['content-type']?.startsWith('multipart/')) return bytes
  const text = bytes.toString()
  if (text === '') return undefined
  return request.headers['content-type']?.includes('json') ? JSON.parse(text) : text
}
