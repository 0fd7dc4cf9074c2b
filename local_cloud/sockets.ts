import type { IncomingMessage, Server } from 'node:http'
import { type WebSocket, WebSocketServer } from 'ws'
import type { Cloud } from './cloud'
import { type Call, Refusal } from './family'
import { filesOfFamilies, patternOf } from './routes'

export type SocketCall = Omit<Call, 'method' | 'body'>

/**
 * WebSocket endpoints by path, such as "/chat/:id". A file in `families/` exports them as `sockets`. The handler checks
 * the request, which it can reject with a `Refusal`, and returns a function that receives the open socket.
 */
export type Sockets = Readonly<Record<string, (call: SocketCall) => (socket: WebSocket) => void>>

interface SocketFile {
  readonly sockets?: Sockets
}

/** Accepts WebSockets and passes each one to the handler for its path. */
export async function serveSockets(server: Server, cloud: Cloud): Promise<void> {
  const files = await Promise.all(
    filesOfFamilies().map(async file => (await import(`./families/${file.replace('.ts', '')}.ts`)) as SocketFile),
  )
  const handlers = files.flatMap(({ sockets = {} }) =>
    Object.entries(sockets).map(([path, answer]) => ({ pattern: patternOf(path), answer })),
  )
  const socketServer = new WebSocketServer({ noServer: true })

  const accept = (request: IncomingMessage) => {
    const url = new URL(request.url ?? '/', 'http://cloud')
    const fault = cloud.faults.recordRequest('SOCKET', url.pathname)
    if (fault) throw new Refusal(fault.status ?? 503, 'FaultOnPurpose')
    const call = { cloud, path: url.pathname, query: url.searchParams, headers: request.headers }
    for (const { pattern, answer } of handlers) {
      const match = pattern.exec(url.pathname)
      if (match) return answer({ ...call, values: { ...match.groups } })
    }
    throw new Refusal(404, 'NotFound')
  }

  server.on('upgrade', (request, connection, head) => {
    let onOpen: (socket: WebSocket) => void
    try {
      onOpen = accept(request)
    } catch (error) {
      const status = error instanceof Refusal ? error.status : 500
      if (!(error instanceof Refusal)) console.error('local cloud:', request.url, error)
      connection.end(`HTTP/1.1 ${status} No\r\nConnection: close\r\n\r\n`)
      return
    }
    socketServer.handleUpgrade(request, connection, head, socket => {
      const close = () => socket.terminate()
      cloud.closeFunctions.add(close)
      socket.on('close', () => cloud.closeFunctions.delete(close))
      onOpen(socket)
    })
  })
}
