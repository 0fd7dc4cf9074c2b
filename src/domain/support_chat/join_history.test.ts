import { expect, it } from 'vitest'
import type { ChatMessageModel } from './chat_message'
import { joinHistory } from './join_history'

const noon = Date.parse('2026-05-01T10:00:00Z')

/** "user Hi 30 waits": who, what, how many seconds after noon, and how far it has come. */
function messages(idsFrom: string, ...lines: readonly string[]): ChatMessageModel[] {
  return lines.map((line, at) => {
    const [sender, text = '', seconds, delivery] = line.split(' ')
    const message = {
      id: `${idsFrom}${at}`,
      text,
      timestampMs: noon + Number(seconds) * 1000,
      sessionId: 's',
      userId: '1',
    }
    return { ...message, sender, ...(delivery && { delivery }) } as ChatMessageModel
  })
}

const now = { liveId: undefined, nowMs: noon + 3_600_000 }
const wordsOf = (list: readonly ChatMessageModel[]) =>
  list.map(({ text, delivery }) => text + (delivery ? `:${delivery}` : ''))

it.each<[string, string[], string[], string[]]>([
  ['brings what an empty phone has lost', [], ['user Hi 1', 'support Hello 2'], ['Hi', 'Hello']],
  ['knows its own words under another id', ['user Hi 30 sent'], ['user Hi 31'], ['Hi']],
  ['adds the same words when they were said again later', ['user Hi 30'], ['user Hi 31', 'user Hi 211'], ['Hi', 'Hi']],
  [
    'drops what a slow line has brought twice, with its answer',
    ['user Hi 30 sent'],
    ['user Hi 31', 'user Hi 40', 'support Hello 41', 'support Hey 42'],
    ['Hi', 'Hello'],
  ],
  [
    'finds out which of two equal messages is missing',
    ['user Yes 1 sent', 'user Yes 2 sent'],
    ['user Yes 1'],
    ['Yes', 'Yes:sent'],
  ],
  [
    'takes the order of the service, and leaves for the end what is still to go out',
    ['support Welcome 0', 'user A 1 sent', 'user B 2 waits', 'system note 3'],
    ['user A 1', 'support a 2'],
    ['Welcome', 'A', 'note', 'a', 'B:waits'],
  ],
])('%s', (_, shown, told, expected) => {
  expect(wordsOf(joinHistory(messages('own', ...shown), messages('told', ...told), now))).toEqual(expected)
})

it('completes an answer that broke off, but not the one that is just coming in', () => {
  const [half, whole] = [messages('a', 'support Turn 1'), messages('a', 'support TurnItOff 1')]
  const shown = half.map(message => ({ ...message, isStreaming: true }))
  expect(joinHistory(shown, whole, now)).toMatchObject([{ text: 'TurnItOff', isStreaming: false }])
  expect(joinHistory(shown, whole, { ...now, liveId: 'a0' })).toEqual(shown)
})

it('keeps a conversation in its order whatever the two clocks say', () => {
  // The phone is ten minutes ahead.
  const joined = joinHistory(messages('own', 'user A 600 sent'), messages('told', 'user A 1', 'support a 2'), now)
  const [asked = 0, answered = 0] = joined.map(({ timestampMs }) => timestampMs)
  expect(answered).toBeGreaterThan(asked)
})
