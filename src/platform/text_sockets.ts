import * as z from 'zod/mini'
import { inApp } from '../kernel/scope'
import { ChannelProvider, hostCall } from './channel_provider'

export interface SocketAddress {
  readonly url: string
  readonly headers: Readonly<Record<string, string>>
  /** A page can't send headers with a socket. Subprotocols carry what the other end has to know of them. */
  readonly protocols: readonly string[]
}

export interface SocketEvents {
  onOpen(): void
  onText(text: string): void
  /** Also when it never came about. */
  onClose(code: number): void
}

export interface TextSocket {
  send(text: string): void
  close(): void
}

export type OpenSocket = (address: SocketAddress, events: SocketEvents) => TextSocket

/** The program around the web view says whether it opens sockets. */
const openSocket = hostCall<{ id: number } & Pick<SocketAddress, 'url' | 'headers'>, boolean>(
  'openSocket',
  z.catch(z.boolean(), false),
  () => false,
)
const sendOnSocket = hostCall<{ id: number; text: string }, unknown>('sendOnSocket', z.unknown(), () => undefined)
const closeSocket = hostCall<{ id: number }, unknown>('closeSocket', z.unknown(), () => undefined)

const SocketNews = z.discriminatedUnion('event', [
  z.object({ id: z.number(), event: z.literal('open') }),
  z.object({ id: z.number(), event: z.literal('text'), text: z.string() }),
  z.object({ id: z.number(), event: z.literal('close'), code: z.number() }),
])

const lostCode = 1006

/** Opens sockets that carry text: through the program around the web view, which can send headers, else by the page. */
export class TextSockets {
  static readonly provided = inApp(get => new TextSockets(get(ChannelProvider)))

  readonly #open = new Map<number, SocketEvents>()
  #lastId = 0

  constructor(private readonly channel: ChannelProvider) {
    channel.addHandler({ method: 'onSocket', isPrivate: true, handle: news => this.#hear(news) })
  }

  readonly open: OpenSocket = (address, events) => {
    const id = ++this.#lastId
    const onClose = (code: number) => this.#open.delete(id) && events.onClose(code)
    this.#open.set(id, { onOpen: () => events.onOpen(), onText: text => events.onText(text), onClose })
    let inPage: WebSocket | undefined
    const { url, headers } = address
    const call = this.channel.call(openSocket, { id, url, headers })
    void call
      .then(isOpening => {
        if (!isOpening && this.#open.has(id)) inPage = openInPage(address, news => this.#tell(id, news))
      })
      .catch(() => this.#tell(id, listener => listener.onClose(lostCode)))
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

  #tell(id: number, tell: (events: SocketEvents) => void): void {
    const events = this.#open.get(id)
    if (events) tell(events)
  }

  #hear(text: string | undefined): void {
    const { success, data } = z.safeParse(SocketNews, JSON.parse(text ?? 'null'))
    if (!success) return
    this.#tell(data.id, events => {
      if (data.event === 'open') events.onOpen()
      if (data.event === 'text') events.onText(data.text)
      if (data.event === 'close') events.onClose(data.code)
    })
  }
}

function openInPage({ url, protocols }: SocketAddress, tell: (news: (events: SocketEvents) => void) => void) {
  const socket = new WebSocket(url, [...protocols])
  socket.onopen = () => tell(events => events.onOpen())
  socket.onmessage = ({ data }) => typeof data === 'string' && tell(events => events.onText(data))
  socket.onclose = ({ code }) => tell(events => events.onClose(code))
  return socket
}
