import type { IncomingMessage, Server } from 'node:http'
import { type WebSocket, WebSocketServer } from 'ws'
import type { Cloud } from './cloud'
import { type Call, Refusal } from './family'
import { filesOfFamilies, patternOf } from './routes'

export type SocketCall = Omit<Call, 'method' | 'body'>

/**
 * The sockets that a part of the cloud answers, by their path, such as "/chat/:id": exported as `sockets` by a file in
 * `families/`. The first function lets the caller in or throws a `Refusal`; the one it gives gets the open socket.
 */
export type Sockets = Readonly<Record<string, (call: SocketCall) => (socket: WebSocket) => void>>

interface SocketFile {
  readonly sockets?: Sockets
}

/** Gives each socket that a page opens to the family that answers its path. */
export async function serveSockets(server: Server, cloud: Cloud): Promise<void> {
  const files = await Promise.all(
    filesOfFamilies().map(async file => (await import(`./families/${file.replace('.ts', '')}.ts`)) as SocketFile),
  )
  const known = files.flatMap(({ sockets = {} }) =>
    Object.entries(sockets).map(([path, answer]) => ({ pattern: patternOf(path), answer })),
  )
  const opener = new WebSocketServer({ noServer: true })

  const letIn = (request: IncomingMessage) => {
    const url = new URL(request.url ?? '/', 'http://cloud')
    const fault = cloud.faults.meet('SOCKET', url.pathname)
    if (fault) throw new Refusal(fault.status ?? 503, 'FaultOnPurpose')
    const call = { cloud, path: url.pathname, query: url.searchParams, headers: request.headers }
    for (const { pattern, answer } of known) {
      const match = pattern.exec(url.pathname)
      if (match) return answer({ ...call, values: { ...match.groups } })
    }
    throw new Refusal(404, 'NotFound')
  }

  server.on('upgrade', (request, connection, head) => {
    let onOpen: (socket: WebSocket) => void
    try {
      onOpen = letIn(request)
    } catch (error) {
      const status = error instanceof Refusal ? error.status : 500
      if (!(error instanceof Refusal)) console.error('local cloud:', request.url, error)
      connection.end(`HTTP/1.1 ${status} No\r\nConnection: close\r\n\r\n`)
      return
    }
    opener.handleUpgrade(request, connection, head, socket => {
      const end = () => socket.terminate()
      cloud.openThings.add(end)
      socket.on('close', () => cloud.openThings.delete(end))
      onOpen(socket)
    })
  })
}
