import type { Server } from 'node:http'
import { WebSocketServer } from 'ws'
import type { Cloud } from '../cloud'
import { liveViewsOf, type Tell } from './live_views'

/**
 * Where viewers and cameras find each other: a socket on the cloud's own server, opened with a signed address. Who
 * closes it has left.
 */
export function serveSignaling(server: Server, cloud: Cloud): void {
  const sockets = new WebSocketServer({ noServer: true })
  const byViewer = new Map<string, import('ws').WebSocket>()

  server.on('upgrade', (request, connection, head) => {
    const url = new URL(request.url ?? '/', 'http://cloud')
    const query = new Map(url.searchParams)
    const signature = query.get('X-Amz-Signature') ?? ''
    query.delete('X-Amz-Signature')
    const viewer = query.get('X-Amz-ClientId') ?? ''
    const views = liveViewsOf({ cloud })
    let device: ReturnType<typeof views.check>
    try {
      device = views.check(query.get('X-Amz-Credential') ?? '', signature, {
        method: 'GET',
        path: url.pathname,
        query,
        headers: [['host', request.headers.host ?? '']],
        body: '',
        time: query.get('X-Amz-Date') ?? '',
      })
    } catch {
      connection.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\n\r\n')
      return
    }
    sockets.handleUpgrade(request, connection, head, socket => {
      byViewer.get(viewer)?.close()
      byViewer.set(viewer, socket)
      const end = () => socket.terminate()
      cloud.openThings.add(end)
      const tell: Tell = (messageType, payload) => {
        const messagePayload = Buffer.from(JSON.stringify(payload)).toString('base64')
        if (socket.readyState === socket.OPEN) socket.send(JSON.stringify({ messageType, messagePayload }))
      }
      socket.on('message', data => {
        const { action, messagePayload } = JSON.parse(String(data))
        const payload = JSON.parse(Buffer.from(messagePayload, 'base64').toString())
        // The viewer's own addresses aren't needed: it knocks at the line's door.
        if (action !== 'SDP_OFFER') return
        views.look(device, viewer, payload.sdp, tell).catch(error => console.error('local cloud: live view', error))
      })
      socket.on('close', () => {
        cloud.openThings.delete(end)
        if (byViewer.get(viewer) !== socket) return
        byViewer.delete(viewer)
        views.leave(viewer)
      })
    })
  })
}
