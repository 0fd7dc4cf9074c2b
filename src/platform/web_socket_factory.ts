import * as z from 'zod/mini'
import { provideWhileAppIsOpen } from '../kernel/scope'
import { ChannelProvider, defineNativeAppMethod } from './native_app_bridge'

export interface WebSocketAddress {
  readonly url: string
  readonly headers: Readonly<Record<string, string>>
  /**
   * WebSocket subprotocols with the same data as the headers. Browsers need them, since they can't send headers with
   * a WebSocket.
   */
  readonly protocols: readonly string[]
}

export interface WebSocketEventHandlers {
  onOpen(): void
  onText(text: string): void
  /** Also called if the socket couldn't be opened. */
  onClose(code: number): void
}

export interface WebSocketConnection {
  send(text: string): void
  close(): void
}

export type OpenWebSocketFunction = (address: WebSocketAddress, events: WebSocketEventHandlers) => WebSocketConnection

/** Resolves to false if the native app can't open the socket. The page then opens it itself. */
const openSocket = defineNativeAppMethod<{ id: number } & Pick<WebSocketAddress, 'url' | 'headers'>, boolean>(
  'openSocket',
  z.catch(z.boolean(), false),
  () => false,
)
const sendOnSocket = defineNativeAppMethod<{ id: number; text: string }, unknown>(
  'sendOnSocket',
  z.unknown(),
  () => undefined,
)
const closeSocket = defineNativeAppMethod<{ id: number }, unknown>('closeSocket', z.unknown(), () => undefined)

const SocketEvent = z.discriminatedUnion('event', [
  z.object({ id: z.number(), event: z.literal('open') }),
  z.object({ id: z.number(), event: z.literal('text'), text: z.string() }),
  z.object({ id: z.number(), event: z.literal('close'), code: z.number() }),
])

const lostCode = 1006

/** Opens WebSockets: through the native app, which can send headers, or else in the page. */
export class WebSocketFactory {
  static readonly provided = provideWhileAppIsOpen(get => new WebSocketFactory(get(ChannelProvider)))

  readonly #open = new Map<number, WebSocketEventHandlers>()
  #lastId = 0

  constructor(private readonly channel: ChannelProvider) {
    channel.addHandler({ method: 'onSocket', isPrivate: true, handle: event => this.#onHostEvent(event) })
  }

  readonly open: OpenWebSocketFunction = (address, events) => {
    const id = ++this.#lastId
    const onClose = (code: number) => this.#open.delete(id) && events.onClose(code)
    this.#open.set(id, { onOpen: () => events.onOpen(), onText: text => events.onText(text), onClose })
    let inPage: WebSocket | undefined
    const { url, headers } = address
    const call = this.channel.call(openSocket, { id, url, headers })
    void call
      .then(isOpening => {
        if (!isOpening && this.#open.has(id)) inPage = openInPage(address, call => this.#emit(id, call))
      })
      .catch(() => this.#emit(id, listener => listener.onClose(lostCode)))
    return {
      send: text => {
        if (inPage) inPage.send(text)
        else void this.channel.call(sendOnSocket, { id, text })
      },
      close: () => {
        if (!this.#open.delete(id)) return
        if (inPage) inPage.close()
        else void this.channel.call(closeSocket, { id })
      },
    }
  }

  #emit(id: number, call: (events: WebSocketEventHandlers) => void): void {
    const events = this.#open.get(id)
    if (events) call(events)
  }

  #onHostEvent(text: string | undefined): void {
    const { success, data } = z.safeParse(SocketEvent, JSON.parse(text ?? 'null'))
    if (!success) return
    this.#emit(data.id, events => {
      if (data.event === 'open') events.onOpen()
      if (data.event === 'text') events.onText(data.text)
      if (data.event === 'close') events.onClose(data.code)
    })
  }
}

function openInPage(
  { url, protocols }: WebSocketAddress,
  emit: (call: (events: WebSocketEventHandlers) => void) => void,
) {
  const socket = new WebSocket(url, [...protocols])
  socket.onopen = () => emit(events => events.onOpen())
  socket.onmessage = ({ data }) => typeof data === 'string' && emit(events => events.onText(data))
  socket.onclose = ({ code }) => emit(events => events.onClose(code))
  return socket
}
