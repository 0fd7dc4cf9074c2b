import { expect, it } from 'vitest'
import type { ChatMessageModel } from './chat_message'
import { mergeServerHistoryIntoChat } from './merge_history'

const noon = Date.parse('2026-05-01T10:00:00Z')

/**
 * Creates chat messages from short texts. For example, "user Hi 30 waits" becomes a message from the user with the
 * text "Hi", sent 30 seconds after noon, with the delivery status "waits".
 */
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
  ['restores the conversation on an empty phone', [], ['user Hi 1', 'support Hello 2'], ['Hi', 'Hello']],
  ['recognizes the user’s message under another ID', ['user Hi 30 sent'], ['user Hi 31'], ['Hi']],
  ['adds an equal message that was sent later', ['user Hi 30'], ['user Hi 31', 'user Hi 211'], ['Hi', 'Hi']],
  [
    'drops a message that was delivered twice, with its answer',
    ['user Hi 30 sent'],
    ['user Hi 31', 'user Hi 40', 'support Hello 41', 'support Hey 42'],
    ['Hi', 'Hello'],
  ],
  [
    'detects which of two equal messages is missing',
    ['user Yes 1 sent', 'user Yes 2 sent'],
    ['user Yes 1'],
    ['Yes', 'Yes:sent'],
  ],
  [
    'uses the order of the history, with unsent messages at the end',
    ['support Welcome 0', 'user A 1 sent', 'user B 2 waits', 'system note 3'],
    ['user A 1', 'support a 2'],
    ['Welcome', 'A', 'note', 'a', 'B:waits'],
  ],
])('%s', (_, shown, told, expected) => {
  expect(wordsOf(mergeServerHistoryIntoChat(messages('own', ...shown), messages('told', ...told), now))).toEqual(
    expected,
  )
})

it('completes an interrupted answer, but not the one that is being received', () => {
  const [half, whole] = [messages('a', 'support Turn 1'), messages('a', 'support TurnItOff 1')]
  const shown = half.map(message => ({ ...message, isStreaming: true }))
  expect(mergeServerHistoryIntoChat(shown, whole, now)).toMatchObject([{ text: 'TurnItOff', isStreaming: false }])
  expect(mergeServerHistoryIntoChat(shown, whole, { ...now, liveId: 'a0' })).toEqual(shown)
})

it('keeps the order of questions and answers if the phone’s clock is wrong', () => {
  // The phone's clock is ten minutes ahead of the server's.
  const joined = mergeServerHistoryIntoChat(
    messages('own', 'user A 600 sent'),
    messages('told', 'user A 1', 'support a 2'),
    now,
  )
  const [questionMs = 0, answerMs = 0] = joined.map(({ timestampMs }) => timestampMs)
  expect(answerMs).toBeGreaterThan(questionMs)
})
