/*
 * Runs the whole support chat against simulated surroundings: fake timers, a phone that is only a
 * few maps, sockets that the test opens and closes itself, and a service that is a mutable object.
 * Questions leave through the newest socket and end up in its `sent` list. Answers come back
 * either as socket frames through `receive` or `answer`, or through the history that
 * `addToHistory` fills and the simulated request function returns. A restart or a second window is
 * another `openChat` call with the same `phone`. After `openChat`, a test has to let some fake
 * time pass, usually with `connect`, before a socket exists.
 */
import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { ApiCall, ApiCallSender } from '../../cloud/api_call'
import type { RequestedHandover } from '../../cloud/api_calls/support_chat'
import { AppFailure } from '../../kernel/failure'
import type { AppLifeCycleState } from '../../platform/life_cycle'
import { InMemorySynchronousStorage } from '../../platform/synchronous_storage'
import type { WebSocketAddress, WebSocketEventHandlers } from '../../platform/web_socket_factory'
import { createInMemoryPreferenceStore } from '../../storage/in_memory_preference_store'
import { expectNoResourceLeaks } from '../../testing/expect_no_leaks'
import { waitMilliseconds } from '../../utils/wait_milliseconds'
import type { ChatMessageModel } from './chat_message'
import { ChatSocketDebugLog } from './chat_socket_debug_log'
import type { ChatSessionModel } from './chat_stores'
import { SupportChatConversation } from './support_chat_conversation'
import { SupportChatUseCase } from './support_chat_use_case'
import { hasUnsentChatMessagesPreference, supportChatDraftPreference } from './unsent_messages'

const untilTestEnds = expectNoResourceLeaks()
const hourMs = 3_600_000

// The fake clock also drives `Date.now()`, so message timestamps, time limits and timers agree
// with each other. Time passes only when a test moves it. `vi.setSystemTime` changes the date
// without firing timers, while `advance` does both.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

interface Connection {
  readonly address: WebSocketAddress
  readonly events: WebSocketEventHandlers
  /**
   * Holds only the `message` field of the frames that the chat has sent, in order. Each connection
   * has its own list, so after a reconnect it shows just what was sent again or newly sent.
   */
  readonly sent: string[]
}

/**
 * Data on the phone that all windows of the app share. It's still there after the app was closed. Only one window at
 * a time may use the chat: `turn.onTakenAway` tells that window when another one takes over.
 */
const createPhone = () => ({
  turn: { onTakenAway: () => {} },
  messages: new Map<string, ChatMessageModel>(),
  sessions: new Map<string, ChatSessionModel>(),
  storage: new InMemorySynchronousStorage(),
})

/**
 * The request function reads these fields at each call, so a test can change them while a chat is
 * open. Passing the same object to two `openChat` calls gives both windows one service with one
 * history.
 */
const createService = () => ({
  isReachable: true,
  isHistoryBlocked: false,
  /** Whether the service has stopped looking for an agent, so that canceling is refused. */
  hasStoppedSearching: false,
  handoverOutcome: undefined as RequestedHandover['outcome'],
  messages: [] as object[],
  pauseMs: 0,
})

/** Opens a chat with sockets and a service that the test controls. */
function openChat({
  phone = createPhone(),
  userId = 57,
  email = 'hannah@example.com',
  isOnline = true,
  service = createService(),
} = {}) {
  // Closed sockets stay in the list, so its length counts all attempts to connect, including the
  // first.
  const connections: Connection[] = []
  const online = new BehaviorSubject(isOnline)
  // Built on the phone's storage rather than on a new one, so a draft or the flag for unsent
  // messages is still found by a later chat on the same phone.
  const preferences = createInMemoryPreferenceStore(phone.storage)
  let isMine = false
  // The order of the checks matters. The two failures come first because they affect every
  // request. Then the handover requests are answered, other changes succeed without a result, and
  // whatever is left is a GET, which is answered with the history regardless of its path.
  const ask = async ({ method, path }: ApiCall<unknown>) => {
    if (!service.isReachable) throw new AppFailure('timedOut', 'nothing came')
    if (service.isHistoryBlocked) throw new AppFailure('unreachable', 'the browser forbids it')
    if (path.endsWith('initiate')) return { handover_id: 'handover-1', outcome: service.handoverOutcome }
    if (path.endsWith('cancel') && service.hasStoppedSearching) throw new AppFailure('refused', 'nobody is looked for')
    if (method !== 'GET') return undefined
    // Delays only the history, so a request for an agent can overtake it. The messages are read
    // after the pause, so the response includes those added in the meantime.
    if (service.pauseMs > 0) await waitMilliseconds(service.pauseMs)
    if (service.messages.length === 0) throw new AppFailure('refused', 'nothing yet', { status: 404 })
    // The reported state is `aiActive` even while a handover is pending. Tests that need a history
    // response to contradict the app's own state rely on this.
    return { summary: { current_state: 'aiActive' }, messages: service.messages, events: [] }
  }
  const chat = new SupportChatUseCase({
    openSocket: (address, events) => {
      // The socket isn't open yet at this point. The chat learns of that only when the test calls
      // `onOpen`, and because `close` does nothing, closing a socket from the chat's side causes
      // no `onClose` event either.
      const connection: Connection = { address, events, sent: [] }
      connections.push(connection)
      return { send: text => connection.sent.push(JSON.parse(text).message), close: () => {} }
    },
    send: ask as ApiCallSender,
    messages: {
      getMessages: async () => [...phone.messages.values()],
      // `Map.set` returns the map, which is truthy, so `every` visits all messages and the result
      // is true, as it is for an empty list.
      save: async saved => saved.every(message => phone.messages.set(message.id, message)),
      deleteAll: async ids => ids.forEach(id => void phone.messages.delete(id)),
    },
    sessions: {
      getAll: async () => [...phone.sessions.values()],
      // Resolves to true after storing. If a test replaces `set` with a function that throws, the
      // promise is rejected instead.
      save: async session => phone.sessions.set(session.id, session) !== undefined,
      delete: async id => void phone.sessions.delete(id),
    },
    tokens: {
      getStoredUserId: async () => userId,
      read: async () => email,
      getExpiration: async () => undefined,
    },
    session: { accessToken: 'token', renew: async () => {} },
    online,
    checkConnection: () => {},
    hasNetwork: online,
    lifeCycle: { state: new BehaviorSubject<AppLifeCycleState>('resumed') },
    preferences,
    windowLock: {
      // Tells the previous holder before registering this window's own callback; in the opposite
      // order, the window would take the turn away from itself. Example: A holds the turn and B
      // takes it. A's callback sets A's `isMine` to false and informs its chat. When A takes the
      // turn again, it therefore gets past the first check and informs B.
      take: async (_, onTakenAway) => {
        if (isMine) return true
        isMine = true
        phone.turn.onTakenAway()
        phone.turn.onTakenAway = () => {
          isMine = false
          onTakenAway()
        }
        return true
      },
      // Because this does nothing, the callback of a disposed window stays registered until the
      // next window takes the turn, and is called then.
      giveBack: () => {},
    },
    eventLog: new ChatSocketDebugLog(() => false),
    proxy: { applyStored: async () => {} },
  })
  untilTestEnds(chat)
  // Not awaited, so `openChat` returns before the chat has read its stored data. `connection()` is
  // undefined until a socket has been opened.
  void chat.open()
  const connection = () => connections.at(-1) as Connection
  // Frames go to the newest socket, as JSON text, so they pass through the chat's own parsing.
  // Nothing is awaited, so a test can check the result of synchronous handling right after the
  // call.
  const receive = (...frames: readonly object[]) => {
    for (const frame of frames) connection().events.onText(JSON.stringify(frame))
  }
  return {
    ...{ chat, phone, connections, connection, receive, online, service, preferences },
    advance: (ms: number) => vi.advanceTimersByTimeAsync(ms),
    // The first millisecond lets pending promises settle, so that the chat can get as far as
    // opening a socket. The second lets it finish what it does once connected. This doesn't open a
    // socket itself: if the chat hasn't opened a new one, `onOpen` is called again on the latest.
    connect: async () => {
      await vi.advanceTimersByTimeAsync(1)
      connection().events.onOpen()
      await vi.advanceTimersByTimeAsync(1)
    },
    answer: (id: string, text: string) =>
      receive({ type: 'start', message_id: id }, { type: 'chunk', content: text }, { type: 'end' }),
    // By default, the ID is made from the text, such as `its-own-first`, and differs from the ID
    // the app gave its own question. Pass `message_id` if an entry has to match an answer that was
    // also streamed.
    addToHistory: (sender_type: string, content: string, message_id = `its-own-${content}`) =>
      service.messages.push({ message_id, sender_type, content, timestamp: Date.now(), sources: [] }),
    messageTexts: () => chat.messages.value.map(({ text }) => text),
  }
}

it('resends a question that was lost with its connection, but none that the service has received', async () => {
  const { chat, connect, connection, connections, advance, addToHistory, messageTexts, answer } = openChat()
  await connect()
  await chat.sendMessage('first')
  // An accidental double tap sends the same message again. The app has to ignore it.
  await chat.sendMessage('first')
  await chat.sendMessage('second')
  expect(connection().sent).toEqual(['first', 'second'])
  // Only the first question is in the history, so only the second counts as lost and is sent on
  // the new socket.
  addToHistory('user', 'first')
  // 1006 is the WebSocket code for a connection that ended without a closing handshake. The first
  // attempt to reconnect follows after a second.
  connection().events.onClose(1006)
  await advance(1000)
  await connect()
  expect(connections).toHaveLength(2)
  expect(connection().address.url).toMatch(/^ws:.*\/api\/v4\/ws\/chat\?restore=true$/)
  expect(connection().sent).toEqual(['second'])

  // The first answer was written while the connection was lost.
  addToHistory('ai', 'one', 'a1')
  // The socket never carries the answer `one`, so the chat has to ask for the history again by
  // itself. The answer must then appear before `second`, although it arrives after that question
  // was sent.
  await advance(2100)
  answer('a2', 'two')
  expect(messageTexts()).toEqual(['first', 'one', 'second', 'two'])
  expect(chat.unansweredQuestions.value).toEqual([])
})

it('reconnects if the connection is dead without having been closed', async () => {
  const { chat, connect, connection, connections, advance, service, messageTexts, receive, addToHistory } = openChat()
  await connect()
  await chat.sendMessage('hello')
  addToHistory('user', 'hello')
  receive({ type: 'start', message_id: 'a1' }, { type: 'chunk', content: 'Turn it' })
  // Requests fail from here on, but the socket reports no `onClose`. The chat has to conclude from
  // the silence and the failed requests that the connection is dead.
  service.isReachable = false
  await advance(8100)
  expect(connections).toHaveLength(2)
  service.isReachable = true
  addToHistory('ai', 'Turn it off', 'a1')
  await connect()
  // The history entry has the ID of the partial answer, `a1`, and must replace it. Otherwise both
  // `Turn it` and `Turn it off` would be shown.
  expect(messageTexts()).toEqual(['hello', 'Turn it off'])
  expect(chat.messages.value.some(({ isStreaming }) => isStreaming)).toBe(false)
  expect(connection().sent).toEqual([])

  // Now the service is reachable, but the end of an answer gets lost.
  await chat.sendMessage('and then?')
  receive({ type: 'start', message_id: 'a2' })
  addToHistory('user', 'and then?')
  addToHistory('ai', 'Turn it on', 'a2')
  await advance(8100)
  await connect()
  expect(messageTexts()).toEqual(['hello', 'Turn it off', 'and then?', 'Turn it on'])
  expect(chat.unansweredQuestions.value).toEqual([])
})

it('waits for a slow answer even if the browser blocks the history', async () => {
  const service = { ...createService(), isHistoryBlocked: true }
  const { chat, connect, connection, connections, advance, answer, messageTexts } = openChat({ service })
  await connect()
  await connect()
  await chat.sendMessage('slow')
  await advance(25_000)
  // The count includes the first socket, so there has been just one reconnect. Waiting 25 seconds
  // for the answer must not cause more.
  expect(connections).toHaveLength(2)
  answer('a1', 'At last')
  expect(messageTexts()).toEqual(['slow', 'At last'])

  await chat.sendMessage('and now?')
  connection().events.onClose(1006)
  await advance(1000)
  await connect()
  // Without a history the chat can't find out whether the question arrived before the connection
  // broke, so it sends it again. In the first test, the history prevents that for the first
  // question.
  expect(connection().sent).toEqual(['and now?'])
  await advance(31_000)
  expect(chat.error.value).toBe('responseTimeout')
  void chat.retry()
  await connect()
  // The fourth socket comes from `retry`; the third was opened after the connection broke.
  expect(connections).toHaveLength(4)
})

it('stores messages that are written offline, and sends them after a restart', async () => {
  const outdoors = openChat({ isOnline: false })
  await outdoors.advance(1)
  await outdoors.chat.sendMessage('  is it on?  ')
  expect(outdoors.connections).toHaveLength(0)
  outdoors.chat.dispose()
  expect(outdoors.preferences.of(hasUnsentChatMessagesPreference).value).toBe(true)

  // Restart the app two days later. The conversation has expired by then, but not the unsent message.
  vi.setSystemTime(Date.now() + 50 * hourMs)
  const { chat, connect, connection, answer, preferences, online, advance } = openChat({
    phone: outdoors.phone,
    isOnline: false,
  })
  await advance(1)
  online.next(true)
  // Closes the chat before it has connected. The waiting message must still be sent, and the
  // connection may be switched off only after the answer.
  chat.close()
  await connect()
  expect(connection().sent).toEqual(['  is it on?  '])
  answer('a1', 'Yes')
  expect(preferences.of(hasUnsentChatMessagesPreference).value).toBe(false)
  expect(chat.connection.value).toBe('off')
})

it('tells whether unsent messages are stored, and stores them as soon as the phone’s storage has space', async () => {
  const stored: string[] = []
  let isFull = true
  const save = async (messages: readonly ChatMessageModel[]) => {
    if (!isFull) stored.push(...messages.map(({ text }) => text))
    return !isFull
  }
  const conversation = new SupportChatConversation({ save, deleteAll: async () => {} })
  conversation.add({ text: 'is it on?', sender: 'user', delivery: 'waits' })
  // This wait is needed: `isStored` becomes false only when the promise of `save` resolves. If the
  // second message were added earlier, the conversation would still believe that all is well and
  // save just `hello?`.
  await vi.waitFor(() => expect(conversation.isStored.value).toBe(false))
  isFull = false
  // Only `hello?` has changed, but because the last save failed, the conversation passes all
  // storable messages to `save`. That is how `is it on?` gets stored too.
  conversation.add({ text: 'hello?', sender: 'user', delivery: 'waits' })
  await vi.waitFor(() => expect([conversation.isStored.value, stored]).toEqual([true, ['is it on?', 'hello?']]))
})

it('returns unsent text to the input field if it’s months old, instead of sending it', async () => {
  const outdoors = openChat({ isOnline: false })
  await outdoors.advance(1)
  await outdoors.chat.sendMessage('is it on?')
  outdoors.chat.dispose()

  vi.setSystemTime(Date.now() + 90 * 24 * hourMs)
  const { messageTexts, connect, connection, preferences } = openChat({ phone: outdoors.phone })
  await connect()
  // The text is neither sent nor shown in the conversation. It's only in the draft, so it can't
  // appear twice.
  expect([connection().sent, messageTexts(), preferences.of(supportChatDraftPreference).value]).toEqual([
    [],
    [],
    'is it on?',
  ])
  expect(preferences.of(hasUnsentChatMessagesPreference).value).toBe(false)
})

it('continues only in the window that was opened last, and sends waiting messages from there', async () => {
  const { online, ...first } = openChat({ isOnline: false })
  await first.advance(1)
  await first.chat.sendMessage('is it on?')
  const { phone, service } = first
  const other = openChat({ phone, service })
  await other.connect()
  expect(other.connection().sent).toEqual(['is it on?'])
  online.next(true)
  await first.advance(1)
  expect([first.connections.length, first.chat.error.value]).toEqual([0, 'openElsewhere'])

  // The second window has disconnected the first one. When the user writes something in the first window, the first
  // window connects again and also shows the messages that it has missed.
  other.addToHistory('user', 'is it on?')
  other.answer('a1', 'Yes')
  await first.chat.sendMessage('thanks')
  await first.connect()
  // `Yes` was received by the other window's socket and isn't in the service's history, so the
  // first window can only have it from the phone's shared data. It sends just `thanks`, because
  // the other window has already sent the earlier question.
  expect([first.messageTexts(), first.connection().sent]).toEqual([['is it on?', 'Yes', 'thanks'], ['thanks']])
  expect(other.chat.error.value).toBe('openElsewhere')
})

it('receives an answer that was being written when the app was closed', async () => {
  const first = openChat()
  await first.connect()
  await first.chat.sendMessage('hello')
  first.receive({ type: 'start', message_id: 'a1' }, { type: 'chunk', content: 'Turn' })
  first.chat.dispose()
  const { phone, service } = first
  first.addToHistory('user', 'hello')
  const second = openChat({ phone, service })
  await second.connect()
  // Closing the app a second time checks that the chat still knows after two restarts that an
  // answer is due. The partial text `Turn` is gone by then, since a streamed message isn't stored
  // until it's complete.
  second.chat.dispose()
  const { chat, connect, addToHistory, messageTexts, advance, connection } = openChat({ phone, service })
  await connect()
  expect([messageTexts(), chat.unansweredQuestions.value.length]).toEqual([['hello'], 1])
  addToHistory('ai', 'Turn it off', 'a1')
  await advance(2100)
  expect([messageTexts(), chat.unansweredQuestions.value.length]).toEqual([['hello', 'Turn it off'], 0])
  expect(connection().sent).toEqual([])
  // Far longer than the time after which a missing answer is reported, so no wait for this
  // question can still be running.
  await advance(130_000)
  expect(chat.error.value).toBeUndefined()
})

it('waits for the answer to an earlier question while it receives the answer to a later one', async () => {
  const { chat, connect, connection, advance, addToHistory, messageTexts, answer } = openChat()
  await connect()
  await chat.sendMessage('first')
  addToHistory('user', 'first')
  connection().events.onClose(1006)
  await advance(1000)
  await connect()
  await chat.sendMessage('second')
  // This answer belongs to the second question. It must not end the wait for the first, whose
  // answer comes only through the history.
  answer('a2', 'two')
  addToHistory('ai', 'one', 'a1')
  addToHistory('user', 'second')
  addToHistory('ai', 'two', 'a2')
  await advance(2100)
  expect([messageTexts(), chat.unansweredQuestions.value]).toEqual([['first', 'one', 'second', 'two'], []])
  await advance(130_000)
  expect(chat.error.value).toBeUndefined()
})

it('stays connected until a due answer is complete if the chat is closed', async () => {
  const { chat, connect, receive, advance, addToHistory } = openChat()
  await connect()
  await chat.sendMessage('hello')
  addToHistory('user', 'hello')
  chat.close()
  await advance(8100)
  expect(chat.connection.value).toBe('connected')
  const offer = { type: 'quick_reply', label: 'Yes', value: 'yes' }
  // Without a `message_id`, the conversation generates an ID for the answer. The connection is
  // switched off as soon as the `end` frame is handled, so no time has to pass before the checks
  // below.
  receive({ type: 'start' }, { type: 'chunk', content: 'Is it on?' }, { type: 'end', ui_elements: [offer] })
  expect(chat.messages.value.at(-1)?.uiElements).toHaveLength(1)
  expect(chat.connection.value).toBe('off')
})

it('reconnects five times with increasing delays, then waits for the user', async () => {
  const { chat, connections, connection, advance, connect } = openChat()
  await advance(1)
  // `onOpen` isn't called in this loop, so no attempt succeeds and the delays keep doubling. Each
  // is checked from both sides: for 4 seconds, there is no new socket after 3990 ms, but there is
  // one after 4010 ms.
  for (const seconds of [1, 2, 4, 8, 16]) {
    connection().events.onClose(1006)
    const before = connections.length
    await advance(seconds * 1000 - 10)
    expect(connections).toHaveLength(before)
    await advance(20)
    expect(connections).toHaveLength(before + 1)
  }
  connection().events.onClose(1006)
  expect(chat.error.value).toBe('connectionLost')
  await advance(hourMs)
  // Six sockets are the first one and five attempts to reconnect. Even an hour later there is no
  // further attempt until the user retries.
  expect(connections).toHaveLength(6)
  void chat.retry()
  await connect()
  expect([chat.error.value, connections.length]).toEqual([undefined, 7])
})

it.each([
  [1000, undefined],
  [1008, 'authFailure'],
  [1011, 'authFailure'],
])('stays closed after code %i', async (code, error) => {
  const { chat, connect, connection, connections, advance } = openChat()
  await connect()
  connection().events.onClose(code)
  await advance(hourMs)
  expect([chat.error.value, connections.length]).toEqual([error, 1])
})

it.each([
  ['before the answer begins', []],
  ['when the answer has begun', [{ type: 'start', message_id: 'a1' }]],
])('tells the user if the service closes the connection %s, and finds the answer later', async (_, events) => {
  const { chat, connect, connection, receive, addToHistory, messageTexts } = openChat()
  await connect()
  await chat.sendMessage('hello')
  receive(...events)
  connection().events.onClose(1000)
  // With no question open, code 1000 causes no error, but here an answer is still due. In the
  // second case the answer has begun without any text, so its empty message has to disappear.
  expect([chat.error.value, messageTexts()]).toEqual(['connectionLost', ['hello']])
  addToHistory('user', 'hello')
  addToHistory('ai', 'Turn it off', 'a1')
  void chat.retry()
  await connect()
  expect([chat.error.value, messageTexts()]).toEqual([undefined, ['hello', 'Turn it off']])
  expect([chat.unansweredQuestions.value, connection().sent]).toEqual([[], []])
})

it('combines a streamed answer into one message, and completes one whose end is missing', async () => {
  const { chat, connect, receive, phone } = openChat()
  await connect()
  receive({ type: 'start' }, { type: 'chunk', content: 'Hel' }, { type: 'chunk', content: 'lo' })
  expect(phone.messages.size).toBe(0)
  const [a, b] = [{ title: 'A' }, { title: 'B' }]
  // If a frame has both fields, `source` takes precedence and `sources` is ignored, so only A is
  // expected below.
  receive({ type: 'source', source: a, sources: [b] }, { type: 'metadata', metadata: { a: 1 } })
  // New metadata replaces the old instead of being merged, which leaves `{ b: 2 }`. The second
  // `start` completes the first answer, since its `end` never came.
  receive({ type: 'metadata', metadata: { b: 2 } }, { type: 'start' }, { type: 'chunk', content: 'More' })
  const button = { type: 'quick_reply', label: 'Yes', value: 'yes' }
  receive({ type: 'end', ui_elements: [button, { type: 'button', value: 'without a label' }] })
  expect(chat.messages.value).toMatchObject([
    { text: 'Hello', sources: [a], metadata: { b: 2 }, isStreaming: false },
    { text: 'More', uiElements: [{ type: 'quickReply', label: 'Yes' }], isStreaming: false },
  ])
  expect(phone.messages.size).toBe(2)
})

it('removes an incomplete answer only after half a minute without any new part', async () => {
  const { chat, connect, receive, advance, addToHistory, messageTexts } = openChat()
  await connect()
  await chat.sendMessage('slow')
  addToHistory('user', 'slow')
  receive({ type: 'start', message_id: 'a1' })
  // Eight parts at intervals of 5 seconds make 40 seconds in all. That is longer than the limit,
  // but each part starts the wait anew, so the answer stays.
  for (let seconds = 0; seconds < 40; seconds += 5) {
    await advance(5000)
    receive({ type: 'chunk', content: '.' })
  }
  expect(messageTexts()).toEqual(['slow', '........'])
  await advance(31_000)
  expect([messageTexts(), chat.error.value]).toEqual([['slow'], 'responseTimeout'])
})

it('hands over to an agent and back', async () => {
  const { chat, connect, receive, advance } = openChat()
  await connect()
  await chat.requestHandover()
  expect(chat.handoverState.value).toBe('handoverPending')
  receive({ type: 'agent_joined', agent_name: 'Dana' })
  await chat.sendMessage('hi')
  expect(chat.unansweredQuestions.value).toEqual([])
  receive({ type: 'agent_typing', agent_name: 'Dana' })
  await advance(3000)
  // Restarts the 5-second timer at 3000 ms, so the name disappears at 8000 ms instead of 5000 ms.
  // The checks are at 7900 ms and 8100 ms.
  receive({ type: 'agent_typing', agent_name: 'Dana' })
  await advance(4900)
  expect(chat.agentTypingName.value).toBe('Dana')
  await advance(200)
  expect(chat.agentTypingName.value).toBeUndefined()
  // The frame has no name, so the one from `agent_joined` is used.
  receive({ type: 'agent_message', content: 'Hello' })
  expect(chat.messages.value.at(-1)).toMatchObject({ sender: 'agent', agentName: 'Dana' })
  receive({ type: 'handover_complete' })
  expect(chat.handoverState.value).toBe('aiActive')
})

it.each([
  ['ticketCreated', 'ticket_created', ['ticketCreated']],
  ['failed', 'handover_failed', ['handoverFailed']],
  ['cancelled', undefined, []],
] as const)('stops looking for an agent if the service responds with “%s”', async (outcome, type, notices) => {
  // The service may also report the same with an event, before or after the response.
  for (const eventAt of ['never', 'before', 'after']) {
    const service = { ...createService(), handoverOutcome: outcome }
    const { chat, connect, receive, advance } = openChat({ service })
    await connect()
    const tell = () => type && receive({ type })
    const request = async () => {
      if (eventAt === 'before') tell()
      await chat.requestHandover()
      if (eventAt === 'after') tell()
      expect(chat.handoverState.value).toBe('aiActive')
      return chat.messages.value.map(({ systemKey }) => systemKey)
    }
    expect(await request()).toEqual(notices)
    // Equal notices within 10 seconds count as one, which covers an event just before or after the
    // response. After a minute, the second request must produce its notice again.
    await advance(60_000)
    expect(await request()).toEqual([...notices, ...notices])
  }
})

it('ends a handover when a new session begins, but not at a restart of the app', async () => {
  const { chat, phone, connect } = openChat()
  await connect()
  await chat.requestHandover()
  await openChat({ phone }).connect()
  expect([...phone.sessions.values()]).toMatchObject([{ handoverId: 'handover-1' }])
  await chat.open()
  expect(chat.handoverState.value).toBe('handoverPending')
  // The session expires after a day, so opening the chat now begins a new one. The old handover ID
  // must not be carried over to it.
  vi.setSystemTime(Date.now() + 25 * hourMs)
  await chat.open()
  expect(chat.handoverState.value).toBe('aiActive')
  expect([...phone.sessions.values()].map(({ handoverId }) => handoverId)).toEqual([undefined])
})

it('doesn’t wait for the assistant after an agent has answered, even if the connection breaks', async () => {
  const { chat, preferences, connect, connection, advance, addToHistory, receive } = openChat()
  await connect()
  await chat.requestHandover()
  receive({ type: 'agent_joined', agent_name: 'Dana' })
  await chat.sendMessage('is it on?')
  addToHistory('user', 'is it on?')
  addToHistory('agent', 'It is', 'p1')
  receive({ type: 'agent_message', content: 'It is', message_id: 'p1' })
  await advance(100)
  expect(preferences.of(hasUnsentChatMessagesPreference).value).toBe(false)
  receive({ type: 'handover_complete' })
  connection().events.onClose(1006)
  await advance(1000)
  await connect()
  await advance(8100)
  expect([chat.unansweredQuestions.value, preferences.of(hasUnsentChatMessagesPreference).value]).toEqual([[], false])
})

it.each(['handover_complete', 'ticket_created'])(
  'checks at once after %s whether the agent got the last message',
  async type => {
    const { chat, preferences, connect, advance, addToHistory, receive } = openChat()
    await connect()
    await chat.requestHandover()
    receive({ type: 'agent_joined', agent_name: 'Dana' })
    await chat.sendMessage('thanks, bye')
    addToHistory('user', 'thanks, bye')
    expect(preferences.of(hasUnsentChatMessagesPreference).value).toBe(true)
    receive({ type })
    // So short a time shows that the event itself triggers the check, rather than a later periodic
    // one.
    await advance(100)
    expect(preferences.of(hasUnsentChatMessagesPreference).value).toBe(false)
  },
)

it('keeps a requested handover if an older history response arrives later', async () => {
  const { chat, connect, advance, service, addToHistory } = openChat()
  await connect()
  // Without an entry, the service would answer the history request with 404 and no state, so there
  // would be nothing outdated to ignore.
  addToHistory('user', 'hello')
  service.pauseMs = 1000
  void chat.loadHistory()
  await chat.requestHandover()
  await advance(1100)
  expect([chat.handoverState.value, chat.currentSession?.handoverId]).toEqual(['handoverPending', 'handover-1'])
})

it('cancels a handover even if the service has already stopped looking for an agent', async () => {
  const { chat, connect, service, addToHistory } = openChat()
  await connect()
  // The loop assigns to the service's field directly. In the second pass the service refuses to
  // cancel, but the result has to be the same: no agent is coming, and the user sees no error.
  for (service.hasStoppedSearching of [false, true]) {
    await chat.requestHandover()
    expect(chat.handoverState.value).toBe('handoverPending')
    addToHistory('user', 'hello')
    await chat.cancelHandover()
    expect([chat.handoverState.value, chat.error.value]).toEqual(['aiActive', undefined])
  }
  await chat.requestHandover()
  // Unlike a refusal, an unreachable service leaves it open whether an agent will still join, so
  // the handover stays pending and the user is told.
  service.isReachable = false
  await chat.cancelHandover()
  expect([chat.handoverState.value, chat.error.value]).toEqual(['handoverPending', 'cancelHandoverFailed'])
})

it('distinguishes an answer from the suggestions that follow a greeting', async () => {
  const { chat, connect, receive, answer, advance } = openChat()
  await connect()
  await chat.sendMessage('first')
  receive({ type: 'greeting', content: 'Hello' })
  // Arrives after the question, but belongs to the greeting, so the question stays unanswered
  // until the next answer.
  answer('offer', 'What is it about?')
  expect(chat.unansweredQuestions.value).toHaveLength(1)
  answer('a1', 'one')
  expect(chat.unansweredQuestions.value).toEqual([])
  receive({ type: 'greeting', content: 'Hello' })
  await advance(1000)
  await chat.sendMessage('second')
  answer('a2', 'two')
  expect(chat.unansweredQuestions.value).toEqual([])
})

it('works on a phone without free storage', async () => {
  const phone = createPhone()
  // Makes saving a session fail with a rejected promise. Messages can still be stored, and sending
  // has to work without the stored session.
  phone.sessions.set = () => {
    throw new Error('no room')
  }
  const { chat, connect, connection } = openChat({ phone })
  await connect()
  await chat.sendMessage('hello')
  expect([chat.error.value, connection().sent]).toEqual([undefined, ['hello']])
})

it('doesn’t accept messages without a signed-in user', async () => {
  const { chat } = openChat({ email: '' })
  expect([await chat.sendMessage('hello'), chat.error.value]).toEqual([false, 'notAuthenticated'])
})

it('deletes a conversation after a day, and never shows it to another user', async () => {
  const first = openChat()
  await first.connect()
  first.answer('a1', 'Hello')
  first.chat.dispose()
  const other = openChat({ phone: first.phone, userId: 58 })
  await other.connect()
  expect(other.messageTexts()).toEqual([])
  other.chat.dispose()
  const again = openChat({ phone: first.phone })
  await again.connect()
  // The other user's visit must hide this conversation without deleting it.
  expect(again.messageTexts()).toEqual(['Hello'])
  again.chat.dispose()
  vi.setSystemTime(Date.now() + 25 * hourMs)
  const later = openChat({ phone: first.phone })
  await later.connect()
  expect(later.messageTexts()).toEqual([])
  // The phone still held data of both users. The single session left is the new one, so expired
  // data is removed for the other user too.
  expect([later.phone.messages.size, later.phone.sessions.size]).toEqual([0, 1])
})
