import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { Ask, Operation } from '../../cloud/operation'
import { AppFailure } from '../../kernel/failure'
import type { LifeCycleState } from '../../platform/life_cycle'
import { MemoryPreferences } from '../../platform/preferences'
import type { SocketAddress, SocketEvents } from '../../platform/text_sockets'
import { choicesInMemory } from '../../storage/choices_in_memory'
import { expectNoLeaks } from '../../testing/expect_no_leaks'
import { pause } from '../../utils/pause'
import { ChatLog } from './chat_log'
import type { ChatMessageModel } from './chat_message'
import type { ChatSessionModel } from './chat_stores'
import { chatDraft, hasUnsentMessages } from './left_over_messages'
import { SupportChatUseCase } from './support_chat_use_case'

const close = expectNoLeaks()
const hourMs = 3_600_000

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

interface Line {
  readonly address: SocketAddress
  readonly events: SocketEvents
  readonly sent: string[]
}

/** What the phone keeps while the app is closed. Its windows have it together, and one of them the turn. */
const newPhone = () => ({
  turn: { loseIt: () => {} },
  messages: new Map<string, ChatMessageModel>(),
  sessions: new Map<string, ChatSessionModel>(),
  preferences: new MemoryPreferences(),
})

const newService = () => ({
  isHeard: true,
  isBarred: false,
  /** Nobody can be called off any more. */
  isPersonGone: false,
  messages: [] as object[],
  pauseMs: 0,
})

/** A chat whose lines and service do what the test says. */
function openChat({
  phone = newPhone(),
  userId = 57,
  email = 'hannah@example.com',
  isOnline = true,
  service = newService(),
} = {}) {
  const lines: Line[] = []
  const online = new BehaviorSubject(isOnline)
  const choices = choicesInMemory(phone.preferences)
  let isMine = false
  const ask = async ({ method, path }: Operation<unknown>) => {
    if (!service.isHeard) throw new AppFailure('timedOut', 'nothing came')
    if (service.isBarred) throw new AppFailure('unreachable', 'the browser forbids it')
    if (path.endsWith('initiate')) return 'handover-1'
    if (path.endsWith('cancel') && service.isPersonGone) throw new AppFailure('refused', 'nobody is looked for')
    if (method !== 'GET') return undefined
    if (service.pauseMs > 0) await pause(service.pauseMs)
    if (service.messages.length === 0) throw new AppFailure('refused', 'nothing yet', { status: 404 })
    return { summary: { current_state: 'aiActive' }, messages: service.messages, events: [] }
  }
  const chat = new SupportChatUseCase({
    openSocket: (address, events) => {
      const line: Line = { address, events, sent: [] }
      lines.push(line)
      return { send: text => line.sent.push(JSON.parse(text).message), close: () => {} }
    },
    ask: ask as Ask,
    messages: {
      getMessages: async () => [...phone.messages.values()],
      save: async saved => saved.every(message => phone.messages.set(message.id, message)),
      deleteAll: async ids => ids.forEach(id => void phone.messages.delete(id)),
    },
    sessions: {
      getAll: async () => [...phone.sessions.values()],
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
    signal: online,
    lifeCycle: { state: new BehaviorSubject<LifeCycleState>('resumed') },
    choices,
    turn: {
      take: async (_, loseIt) => {
        if (isMine) return true
        isMine = true
        phone.turn.loseIt()
        phone.turn.loseIt = () => {
          isMine = false
          loseIt()
        }
        return true
      },
      giveBack: () => {},
    },
    eventLog: new ChatLog(() => false),
    proxy: { applyStored: async () => {} },
  })
  close(chat)
  void chat.open()
  const line = () => lines.at(-1) as Line
  const tell = (...frames: readonly object[]) => {
    for (const frame of frames) line().events.onText(JSON.stringify(frame))
  }
  return {
    ...{ chat, phone, lines, line, tell, online, service, choices },
    pass: (ms: number) => vi.advanceTimersByTimeAsync(ms),
    connect: async () => {
      await vi.advanceTimersByTimeAsync(1)
      line().events.onOpen()
      await vi.advanceTimersByTimeAsync(1)
    },
    answer: (id: string, text: string) =>
      tell({ type: 'start', message_id: id }, { type: 'chunk', content: text }, { type: 'end' }),
    serviceHas: (sender_type: string, content: string, message_id = `its-own-${content}`) =>
      service.messages.push({ message_id, sender_type, content, timestamp: Date.now(), sources: [] }),
    words: () => chat.messages.value.map(({ text }) => text),
  }
}

it('sends a question again that was lost with its line, and none that the service has', async () => {
  const { chat, connect, line, lines, pass, serviceHas, words, answer } = openChat()
  await connect()
  await chat.sendMessage('first')
  // A finger that taps twice.
  await chat.sendMessage('first')
  await chat.sendMessage('second')
  expect(line().sent).toEqual(['first', 'second'])
  serviceHas('user', 'first')
  line().events.onClose(1006)
  await pass(1000)
  await connect()
  expect(lines).toHaveLength(2)
  expect(line().address.url).toMatch(/^ws:.*\/api\/v4\/ws\/chat\?restore=true$/)
  expect(line().sent).toEqual(['second'])

  // The first answer was written while nobody listened.
  serviceHas('ai', 'one', 'a1')
  await pass(2100)
  answer('a2', 'two')
  expect(words()).toEqual(['first', 'one', 'second', 'two'])
  expect(chat.awaited.value).toEqual([])
})

it('takes a new line when the old one has died without a word', async () => {
  const { chat, connect, line, lines, pass, service, words, tell, serviceHas } = openChat()
  await connect()
  await chat.sendMessage('hello')
  serviceHas('user', 'hello')
  tell({ type: 'start', message_id: 'a1' }, { type: 'chunk', content: 'Turn it' })
  service.isHeard = false
  await pass(8100)
  expect(lines).toHaveLength(2)
  service.isHeard = true
  serviceHas('ai', 'Turn it off', 'a1')
  await connect()
  expect(words()).toEqual(['hello', 'Turn it off'])
  expect(chat.messages.value.some(({ isStreaming }) => isStreaming)).toBe(false)
  expect(line().sent).toEqual([])
})

it('waits for a slow answer also where the browser doesn’t let it ask for the history', async () => {
  const service = { ...newService(), isBarred: true }
  const { chat, connect, line, lines, pass, answer, words } = openChat({ service })
  await connect()
  await connect()
  await chat.sendMessage('slow')
  await pass(25_000)
  expect(lines).toHaveLength(2)
  answer('a1', 'At last')
  expect(words()).toEqual(['slow', 'At last'])

  await chat.sendMessage('and now?')
  line().events.onClose(1006)
  await pass(1000)
  await connect()
  expect(line().sent).toEqual(['and now?'])
  await pass(31_000)
  expect(chat.error.value).toBe('responseTimeout')
  void chat.retry()
  await connect()
  expect(lines).toHaveLength(4)
})

it('keeps what is written without a signal, and sends it when the app is open again', async () => {
  const outdoors = openChat({ isOnline: false })
  await outdoors.pass(1)
  await outdoors.chat.sendMessage('  is it on?  ')
  expect(outdoors.lines).toHaveLength(0)
  outdoors.chat.dispose()
  expect(outdoors.choices.of(hasUnsentMessages).value).toBe(true)

  // Days later, when the rest of the conversation has long been forgotten.
  vi.setSystemTime(Date.now() + 50 * hourMs)
  const { chat, connect, line, answer, choices, online, pass } = openChat({ phone: outdoors.phone, isOnline: false })
  await pass(1)
  online.next(true)
  chat.close()
  await connect()
  expect(line().sent).toEqual(['  is it on?  '])
  answer('a1', 'Yes')
  expect(choices.of(hasUnsentMessages).value).toBe(false)
  expect(chat.connection.value).toBe('off')
})

it('gives words back to the user that are months old, instead of sending them', async () => {
  const outdoors = openChat({ isOnline: false })
  await outdoors.pass(1)
  await outdoors.chat.sendMessage('is it on?')
  outdoors.chat.dispose()

  vi.setSystemTime(Date.now() + 90 * 24 * hourMs)
  const { words, connect, line, choices } = openChat({ phone: outdoors.phone })
  await connect()
  expect([line().sent, words(), choices.of(chatDraft).value]).toEqual([[], [], 'is it on?'])
  expect(choices.of(hasUnsentMessages).value).toBe(false)
})

it('goes on in the window that it was opened in last, and sends what waits from there alone', async () => {
  const { online, ...first } = openChat({ isOnline: false })
  await first.pass(1)
  await first.chat.sendMessage('is it on?')
  const { phone, service } = first
  const other = openChat({ phone, service })
  await other.connect()
  expect(other.line().sent).toEqual(['is it on?'])
  online.next(true)
  await first.pass(1)
  expect([first.lines.length, first.chat.error.value]).toEqual([0, 'openElsewhere'])

  // Whatever is tapped there brings it back, with all that was said since.
  other.serviceHas('user', 'is it on?')
  other.answer('a1', 'Yes')
  await first.chat.sendMessage('thanks')
  await first.connect()
  expect([first.words(), first.line().sent]).toEqual([['is it on?', 'Yes', 'thanks'], ['thanks']])
  expect(other.chat.error.value).toBe('openElsewhere')
})

it('finds the answer that was being written when the app was closed', async () => {
  const first = openChat()
  await first.connect()
  await first.chat.sendMessage('hello')
  first.tell({ type: 'start', message_id: 'a1' }, { type: 'chunk', content: 'Turn' })
  first.chat.dispose()
  const { chat, connect, serviceHas, words, pass, line } = openChat({ phone: first.phone })
  serviceHas('user', 'hello')
  await connect()
  expect([words(), chat.awaited.value.length]).toEqual([['hello'], 1])
  serviceHas('ai', 'Turn it off', 'a1')
  await pass(2100)
  expect([words(), chat.awaited.value.length]).toEqual([['hello', 'Turn it off'], 0])
  expect(line().sent).toEqual([])
  await pass(130_000)
  expect(chat.error.value).toBeUndefined()
})

it('hears an answer out when the chat is closed over it', async () => {
  const { chat, connect, tell, pass, serviceHas } = openChat()
  await connect()
  await chat.sendMessage('hello')
  serviceHas('user', 'hello')
  chat.close()
  await pass(8100)
  expect(chat.connection.value).toBe('connected')
  const offer = { type: 'quick_reply', label: 'Yes', value: 'yes' }
  tell({ type: 'start' }, { type: 'chunk', content: 'Is it on?' }, { type: 'end', ui_elements: [offer] })
  expect(chat.messages.value.at(-1)?.uiElements).toHaveLength(1)
  expect(chat.connection.value).toBe('off')
})

it('tries five more times, each after a longer pause, and then waits for the user', async () => {
  const { chat, lines, line, pass, connect } = openChat()
  await pass(1)
  for (const seconds of [1, 2, 4, 8, 16]) {
    line().events.onClose(1006)
    const before = lines.length
    await pass(seconds * 1000 - 10)
    expect(lines).toHaveLength(before)
    await pass(20)
    expect(lines).toHaveLength(before + 1)
  }
  line().events.onClose(1006)
  expect(chat.error.value).toBe('connectionLost')
  await pass(hourMs)
  expect(lines).toHaveLength(6)
  void chat.retry()
  await connect()
  expect([chat.error.value, lines.length]).toEqual([undefined, 7])
})

it.each([
  [1000, undefined],
  [1008, 'authFailure'],
  [1011, 'authFailure'],
])('stays closed after code %i', async (code, error) => {
  const { chat, connect, line, lines, pass } = openChat()
  await connect()
  line().events.onClose(code)
  await pass(hourMs)
  expect([chat.error.value, lines.length]).toEqual([error, 1])
})

it('makes one message of an answer, and finishes one whose end never came', async () => {
  const { chat, connect, tell, phone } = openChat()
  await connect()
  tell({ type: 'start' }, { type: 'chunk', content: 'Hel' }, { type: 'chunk', content: 'lo' })
  expect(phone.messages.size).toBe(0)
  const [a, b] = [{ title: 'A' }, { title: 'B' }]
  tell({ type: 'source', source: a, sources: [b] }, { type: 'metadata', metadata: { a: 1 } })
  tell({ type: 'metadata', metadata: { b: 2 } }, { type: 'start' }, { type: 'chunk', content: 'More' })
  const button = { type: 'quick_reply', label: 'Yes', value: 'yes' }
  tell({ type: 'end', ui_elements: [button, { type: 'button', value: 'without a label' }] })
  expect(chat.messages.value).toMatchObject([
    { text: 'Hello', sources: [a], metadata: { b: 2 }, isStreaming: false },
    { text: 'More', uiElements: [{ type: 'quickReply', label: 'Yes' }], isStreaming: false },
  ])
  expect(phone.messages.size).toBe(2)
})

it('gives up an answer only after half a minute without a piece of it', async () => {
  const { chat, connect, tell, pass, serviceHas, words } = openChat()
  await connect()
  await chat.sendMessage('slow')
  serviceHas('user', 'slow')
  tell({ type: 'start', message_id: 'a1' })
  for (let seconds = 0; seconds < 40; seconds += 5) {
    await pass(5000)
    tell({ type: 'chunk', content: '.' })
  }
  expect(words()).toEqual(['slow', '........'])
  await pass(31_000)
  expect([words(), chat.error.value]).toEqual([['slow'], 'responseTimeout'])
})

it('hands over to a person and back', async () => {
  const { chat, connect, tell, pass } = openChat()
  await connect()
  await chat.requestHandover()
  expect(chat.handoverState.value).toBe('handoverPending')
  tell({ type: 'agent_joined', agent_name: 'Dana' })
  await chat.sendMessage('hi')
  expect(chat.awaited.value).toEqual([])
  tell({ type: 'agent_typing', agent_name: 'Dana' })
  await pass(3000)
  tell({ type: 'agent_typing', agent_name: 'Dana' })
  await pass(4900)
  expect(chat.agentTypingName.value).toBe('Dana')
  await pass(200)
  expect(chat.agentTypingName.value).toBeUndefined()
  tell({ type: 'agent_message', content: 'Hello' })
  expect(chat.messages.value.at(-1)).toMatchObject({ sender: 'agent', agentName: 'Dana' })
  tell({ type: 'handover_complete' })
  expect(chat.handoverState.value).toBe('aiActive')
})

it('owes no answer to what a person has answered, also when the line breaks after that', async () => {
  const { chat, choices, connect, line, pass, serviceHas, tell } = openChat()
  await connect()
  await chat.requestHandover()
  tell({ type: 'agent_joined', agent_name: 'Dana' })
  await chat.sendMessage('is it on?')
  serviceHas('user', 'is it on?')
  serviceHas('agent', 'It is', 'p1')
  tell({ type: 'agent_message', content: 'It is', message_id: 'p1' })
  await pass(100)
  expect(choices.of(hasUnsentMessages).value).toBe(false)
  tell({ type: 'handover_complete' })
  line().events.onClose(1006)
  await pass(1000)
  await connect()
  await pass(8100)
  expect([chat.awaited.value, choices.of(hasUnsentMessages).value]).toEqual([[], false])
})

it.each(['handover_complete', 'ticket_created'])(
  'knows at once after %s that the agent got the last message',
  async type => {
    const { chat, choices, connect, pass, serviceHas, tell } = openChat()
    await connect()
    await chat.requestHandover()
    tell({ type: 'agent_joined', agent_name: 'Dana' })
    await chat.sendMessage('thanks, bye')
    serviceHas('user', 'thanks, bye')
    expect(choices.of(hasUnsentMessages).value).toBe(true)
    tell({ type })
    await pass(100)
    expect(choices.of(hasUnsentMessages).value).toBe(false)
  },
)

it('stays with the person who was asked for while an older word of the service comes in', async () => {
  const { chat, connect, pass, service, serviceHas } = openChat()
  await connect()
  serviceHas('user', 'hello')
  service.pauseMs = 1000
  void chat.loadHistory()
  await chat.requestHandover()
  await pass(1100)
  expect([chat.handoverState.value, chat.currentSession?.handoverId]).toEqual(['handoverPending', 'handover-1'])
})

it('stops looking for a person, also when the service has done so by itself', async () => {
  const { chat, connect, service, serviceHas } = openChat()
  await connect()
  for (service.isPersonGone of [false, true]) {
    await chat.requestHandover()
    expect(chat.handoverState.value).toBe('handoverPending')
    serviceHas('user', 'hello')
    await chat.cancelHandover()
    expect([chat.handoverState.value, chat.error.value]).toEqual(['aiActive', undefined])
  }
  await chat.requestHandover()
  service.isHeard = false
  await chat.cancelHandover()
  expect([chat.handoverState.value, chat.error.value]).toEqual(['handoverPending', 'cancelHandoverFailed'])
})

it('takes what a greeting offers for no answer, and the answer after a mere greeting for one', async () => {
  const { chat, connect, tell, answer, pass } = openChat()
  await connect()
  await chat.sendMessage('first')
  tell({ type: 'greeting', content: 'Hello' })
  answer('offer', 'What is it about?')
  expect(chat.awaited.value).toHaveLength(1)
  answer('a1', 'one')
  expect(chat.awaited.value).toEqual([])
  tell({ type: 'greeting', content: 'Hello' })
  await pass(1000)
  await chat.sendMessage('second')
  answer('a2', 'two')
  expect(chat.awaited.value).toEqual([])
})

it('works on a phone that has no room left', async () => {
  const phone = newPhone()
  phone.sessions.set = () => {
    throw new Error('no room')
  }
  const { chat, connect, line } = openChat({ phone })
  await connect()
  await chat.sendMessage('hello')
  expect([chat.error.value, line().sent]).toEqual([undefined, ['hello']])
})

it('leaves the words to who isn’t known', async () => {
  const { chat } = openChat({ email: '' })
  expect([await chat.sendMessage('hello'), chat.error.value]).toEqual([false, 'notAuthenticated'])
})

it('forgets a conversation after a day, and never shows it to another user', async () => {
  const first = openChat()
  await first.connect()
  first.answer('a1', 'Hello')
  first.chat.dispose()
  const other = openChat({ phone: first.phone, userId: 58 })
  await other.connect()
  expect(other.words()).toEqual([])
  other.chat.dispose()
  const again = openChat({ phone: first.phone })
  await again.connect()
  expect(again.words()).toEqual(['Hello'])
  again.chat.dispose()
  vi.setSystemTime(Date.now() + 25 * hourMs)
  const later = openChat({ phone: first.phone })
  await later.connect()
  expect(later.words()).toEqual([])
  expect([later.phone.messages.size, later.phone.sessions.size]).toEqual([0, 1])
})
