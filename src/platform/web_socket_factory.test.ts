import { expect, it, vi } from 'vitest'
import { ChannelProvider, type NativeAppBridge } from './native_app_bridge'
import { WebSocketFactory } from './web_socket_factory'

const address = { url: 'wss://h.example/ws', headers: { Authorization: 'Bearer t' }, protocols: ['v4', 'bearer.t'] }
const listener = () => ({ onOpen: vi.fn(), onText: vi.fn(), onClose: vi.fn() })

it('opens sockets with headers through the native app, without logging their messages', async () => {
  const calls: unknown[] = []
  const host: NativeAppBridge = {
    invoke: async (method, argument) => {
      calls.push([method, argument])
      return method === 'openSocket'
    },
  }
  const log = vi.fn()
  const sockets = new WebSocketFactory(new ChannelProvider(host, log))
  const [one, other] = [listener(), listener()]
  const socket = sockets.open(address, one)
  sockets.open(address, other)
  // The first event may arrive before the response to the call.
  host.onCall?.('onSocket', { id: 1, event: 'open' })
  socket.send('hello')
  host.onCall?.('onSocket', { id: 1, event: 'text', text: 'hi' })
  host.onCall?.('onSocket', { id: 1, event: 'close', code: 1008 })
  expect(calls).toContainEqual(['openSocket', { id: 1, url: address.url, headers: address.headers }])
  expect(calls).toContainEqual(['sendOnSocket', { id: 1, text: 'hello' }])
  expect([one.onOpen, one.onText, one.onClose].map(({ mock }) => mock.lastCall)).toEqual([[], ['hi'], [1008]])
  expect(other.onOpen).not.toHaveBeenCalled()
  expect(log).not.toHaveBeenCalled()
})

it('passes a token as a protocol in a browser, which can’t send headers', async () => {
  const opened: unknown[] = []
  class PageSocket {
    onopen?: () => void
    constructor(...args: unknown[]) {
      opened.push(args)
      queueMicrotask(() => this.onopen?.())
    }
  }
  vi.stubGlobal('WebSocket', PageSocket)
  const events = listener()
  new WebSocketFactory(new ChannelProvider(undefined, () => {})).open(address, events)
  await vi.waitFor(() => expect(events.onOpen).toHaveBeenCalled())
  expect(opened).toEqual([[address.url, address.protocols]])
  vi.unstubAllGlobals()
})
