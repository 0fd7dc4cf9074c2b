import { BehaviorSubject } from 'rxjs'
import { beforeEach, expect, it, vi } from 'vitest'
import type { AppLifeCycleState } from '../platform/life_cycle'
import type { InboxMessageFromPushService } from '../platform/push_service'
import { InMemorySynchronousStorage } from '../platform/synchronous_storage'
import { InMemorySecureStore } from '../testing/in_memory_secure_store'
import { createUserFolderForTests } from '../testing/test_user_folder'
import { waitForPendingPromises } from '../testing/wait_for_pending_promises'
import type { ApiCall } from './api_call'
import { WebPushNotificationService } from './web_push_notification_service'

vi.stubGlobal('navigator', {})

const secureStore = new InMemorySecureStore()
let storage: InMemorySynchronousStorage
let serverInbox: InboxMessageFromPushService[]
/** If set, the next response to a GET request waits for this promise. */
let delay: Promise<void> | undefined
const sent: string[] = []
/** Path of a request that fails. */
let refused: string | undefined

async function send(apiCall: ApiCall<unknown>): Promise<unknown> {
  sent.push(`${apiCall.method} ${apiCall.path}`)
  if (apiCall.method === 'DELETE') serverInbox = serverInbox.filter(({ id }) => !apiCall.path.endsWith(`/${id}`))
  if (apiCall.path === refused) throw new Error('on purpose')
  if (apiCall.method !== 'GET') return undefined
  const answer = [...serverInbox]
  const wait = delay
  delay = undefined
  await wait
  return answer
}

function start(): WebPushNotificationService {
  return new WebPushNotificationService({
    cloud: { send },
    userFolder: createUserFolderForTests({ secureStore, storage }),
    lifeCycle: { state: new BehaviorSubject<AppLifeCycleState>('resumed') },
    connectivity: { online: new BehaviorSubject(true) },
    permission: { isGranted: false },
  } as never)
}

const ids = (push: WebPushNotificationService) => push.inbox.value?.map(({ id }) => id)

beforeEach(() => {
  secureStore.texts.clear()
  storage = new InMemorySynchronousStorage()
  sent.length = 0
  refused = undefined
  serverInbox = ['a', 'b'].map(id => ({ id, title: id, sentAtMs: 0, isRead: false, extras: {} }))
})

it('keeps the phone’s channel after a restart, and creates another one for the next user', async () => {
  const channel = await start().getChannelId()
  const push = start()
  expect(await push.getChannelId()).toBe(channel)
  await push.refreshInbox()
  expect(ids(push)).toEqual(['a', 'b'])
  await push.reset()
  expect(sent.at(-1)).toBe(`DELETE /channels/${channel}`)
  expect(secureStore.texts.size).toBe(0)
  const next = await push.getChannelId()
  expect(next).not.toBe(channel)
  // Simulates that the app was closed during a sign-out: a new instance of the service completes the sign-out.
  await start().reset()
  expect([sent.at(-1), secureStore.texts.size]).toEqual([`DELETE /channels/${next}`, 0])
})

it('removes the previous user’s notifications from the phone', async () => {
  const close = vi.fn()
  const getRegistration = async () => ({ getNotifications: async () => [{ close }] })
  vi.stubGlobal('navigator', { serviceWorker: { getRegistration } })
  await start().reset()
  vi.stubGlobal('navigator', {})
  expect(close).toHaveBeenCalledOnce()
})

it('shows the cached inbox offline, and sends no requests while nobody is signed in', async () => {
  const push = start()
  await push.refreshInbox()
  expect([sent, ids(push)]).toEqual([[], []])
  await push.getChannelId()
  await push.refreshInbox()
  expect(ids(start())).toEqual(['a', 'b'])
})

it('doesn’t restore a deleted message from an outdated response', async () => {
  const push = start()
  await push.getChannelId()
  await push.refreshInbox()
  let answer = () => {}
  delay = new Promise(resolve => (answer = resolve))
  const late = push.refreshInbox()
  await vi.waitFor(() => expect(delay).toBeUndefined())
  await push.deleteMessage('a')
  answer()
  await late
  expect(ids(push)).toEqual(['b'])
})

it('marks as many messages as possible as read, and stores the inbox once', async () => {
  serverInbox = Array.from(
    { length: 20 },
    (_, id) => ({ ...serverInbox[0], id: `${id}` }) as InboxMessageFromPushService,
  )
  const push = start()
  const channel = await push.getChannelId()
  await push.refreshInbox()
  refused = `/channels/${channel}/inbox/7`
  const write = vi.spyOn(storage, 'set')
  await expect(push.markRead(ids(push) ?? [])).rejects.toThrow('on purpose')
  expect(push.inbox.value?.filter(({ isRead }) => !isRead).map(({ id }) => id)).toEqual(['7'])
  expect(write).toHaveBeenCalledOnce()
})

it('sends the service only what has changed', async () => {
  for (let starts = 0; starts < 2; starts++) {
    const push = start()
    push.setNamedUser('us_7')
    push.setNotificationsEnabled(true)
    await waitForPendingPromises()
    expect(sent).toHaveLength(2)
  }
})

it('announces the first notification at once, and the rest of a burst together', async () => {
  vi.useFakeTimers()
  let receive = (_: { data: { pushed: true } }) => {}
  const addEventListener = (_: string, handler: typeof receive) => (receive = handler)
  vi.stubGlobal('navigator', { serviceWorker: { addEventListener, removeEventListener: () => {} } })
  const push = start()
  const onReceived = vi.fn()
  const subscription = push.received.subscribe(onReceived)
  const stop = push.listen()
  const counts: number[] = []
  for (let second = 0; second < 40; second++) {
    if (second < 20) receive({ data: { pushed: true } })
    if (second % 10 === 0) counts.push(onReceived.mock.calls.length)
    await vi.advanceTimersByTimeAsync(1000)
  }
  expect(counts).toEqual([1, 1, 2, 3])
  stop()
  subscription.unsubscribe()
  vi.stubGlobal('navigator', {})
  vi.useRealTimers()
})
