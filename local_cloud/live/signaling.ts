import type { WebSocket } from 'ws'
import { ownState } from '../family'
import type { SocketCall } from '../sockets'
import { liveViewsOf, type Tell } from './live_views'

const socketsByViewer = ownState(() => new Map<string, WebSocket>())

/**
 * Handles the signaling WebSocket, through which a viewer connects to a camera. Its URL is signed. When the WebSocket
 * closes, the viewer is disconnected from the camera.
 */
export function handleSignalingSocket(call: SocketCall): (socket: WebSocket) => void {
  const query = new Map(call.query)
  const signature = query.get('X-Amz-Signature') ?? ''
  query.delete('X-Amz-Signature')
  const viewer = query.get('X-Amz-ClientId') ?? ''
  const views = liveViewsOf(call)
  const byViewer = socketsByViewer(call)
  const device = views.check(query.get('X-Amz-Credential') ?? '', signature, {
    method: 'GET',
    path: call.path,
    query,
    headers: [['host', call.headers.host ?? '']],
    body: '',
    time: query.get('X-Amz-Date') ?? '',
  })

  return socket => {
    byViewer.get(viewer)?.close()
    byViewer.set(viewer, socket)
    const sendSignal: Tell = (messageType, payload) => {
      const messagePayload = Buffer.from(JSON.stringify(payload)).toString('base64')
      if (socket.readyState === socket.OPEN) socket.send(JSON.stringify({ messageType, messagePayload }))
    }
    socket.on('message', data => {
      const { action, messagePayload } = JSON.parse(String(data))
      const payload = JSON.parse(Buffer.from(messagePayload, 'base64').toString())
      // The viewer's ICE candidates aren't needed, because the viewer connects to the relay.
      if (action !== 'SDP_OFFER') return
      views
        .connectViewer(device, viewer, payload.sdp, sendSignal)
        .catch(error => console.error('local cloud: live view', error))
    })
    socket.on('close', () => {
      if (byViewer.get(viewer) !== socket) return
      byViewer.delete(viewer)
      views.disconnectViewer(viewer)
    })
  }
}
