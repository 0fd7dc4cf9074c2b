import { BehaviorSubject, Subject } from 'rxjs'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { ApiCall } from '../../cloud/api_call'
import type { CloudProvider } from '../../cloud/cloud_provider'
import { AppLogger } from '../../diagnostics/app_logger'
import { AppFailure } from '../../kernel/failure'
import { type InboxMessageFromPushService, InMemoryPushNotificationService } from '../../platform/push_service'
import { expectNoResourceLeaks } from '../../testing/expect_no_leaks'
import { createUserFolderForTests } from '../../testing/test_user_folder'
import { AirshipUseCase } from './airship_use_case'
import { createMessageFromPushService, hasUnreadMessages, parseMessageLink } from './local_message_model'
import { MessageCenterUseCase } from './message_center_use_case'

expectNoResourceLeaks()

const message = (id: string, more: Partial<InboxMessageFromPushService> = {}): InboxMessageFromPushService => ({
  id,
  title: id,
  sentAtMs: 0,
  isRead: false,
  extras: {},
  ...more,
})
const forUser = (id: number) => message(`for ${id}`, { extras: { UserId: String(id) } })

describe('a message', () => {
  it.each([
    [{ UserId: '7' }, true],
    [{ UserId: '9' }, false],
    [{ UserId: 'Ann' }, true],
    [{}, true],
  ])('with %o is shown to user 7: %s', (extras, isShown) => {
    expect(createMessageFromPushService(message('a', { extras }), 7) !== undefined).toBe(isShown)
  })

  it.each([
    ['Camera', 'camera'],
    ['account', 'marketing'],
    ['constructor', 'marketing'],
    [undefined, undefined],
  ])('with the type %s is classified as %s', (MessageType, type) => {
    expect(createMessageFromPushService(message('a', { extras: { MessageType } }), 7)?.type).toBe(type)
  })

  it.each([
    ['x://m/photo/abc/77', false, { type: 'photo', id: 'abc', cameraId: 77 }],
    ['x://m/photo/abc/77', true, undefined],
    ['x://m/photo/abc', true, { type: 'photo', id: 'abc', cameraId: undefined }],
    ['m/cameraSettings/868/x', false, { type: 'cameraSettings', id: '868' }],
    ['photo/abc', false, undefined],
    ['m/photo//77', false, undefined],
    ['https://example.com/offers/7', false, undefined],
  ])('with a link to %s, in the old form: %s', (link, isOld, expected) => {
    expect(parseMessageLink(link, isOld)).toEqual(expected)
  })
})

class FakePush extends InMemoryPushNotificationService {
  override readonly received = new Subject<void>()
  override readonly refreshInbox = vi.fn(async () => this.inbox.next(this.next ?? this.inbox.value))
  next: readonly InboxMessageFromPushService[] | undefined
}

describe('the inbox', () => {
  let push: FakePush
  let center: MessageCenterUseCase

  beforeEach(() => {
    vi.useFakeTimers()
    push = new FakePush()
    center = new MessageCenterUseCase(push, { getStoredUserId: async () => 7 }, { addHandler: () => () => {} })
  })
  afterEach(() => {
    center.dispose()
    vi.useRealTimers()
  })

  it('contains messages for the user and for everybody, and ignores unread ones of other users', async () => {
    const read = { ...forUser(7), isRead: true }
    push.inbox.next([read, forUser(9), message('for all', { isRead: true })])
    await vi.advanceTimersByTimeAsync(0)
    const all = center.messages.value
    expect([all?.map(({ id }) => id), hasUnreadMessages(all)]).toEqual([['for 7', 'for all'], false])
  })

  it.each([
    ['arrives after 25 s', 25_000, 4],
    ['never arrives', Number.POSITIVE_INFINITY, 7],
  ])('polls for the message of a notification, which %s', async (_, afterMs, looks) => {
    const startedAt = Date.now()
    push.refreshInbox.mockImplementation(async () => {
      if (Date.now() - startedAt > afterMs) push.inbox.next([forUser(7)])
    })
    await vi.advanceTimersByTimeAsync(0)
    push.received.next()
    await vi.advanceTimersByTimeAsync(200_000)
    expect(push.refreshInbox).toHaveBeenCalledTimes(looks)
  })

  it.each([
    [
      'ignores a message that another phone has deleted',
      async () => push.inbox.next([message('b', { isRead: true })]),
      0,
    ],
    ['reports a message that is still unread', async () => {}, 1],
    ['reports a failure if the inbox can’t be reloaded', () => Promise.reject(new Error('on purpose')), 1],
  ])('%s when all are marked as read', async (_, refreshInbox, failures) => {
    const gone = new AppFailure('refused', 'on purpose', { status: 404 })
    vi.spyOn(push, 'markRead').mockRejectedValue(gone)
    push.refreshInbox.mockImplementation(refreshInbox)
    push.inbox.next([message('a'), message('b', { isRead: true })])
    await vi.advanceTimersByTimeAsync(0)
    const onFailure = vi.fn()
    await center.markAllRead().catch(onFailure)
    expect(onFailure).toHaveBeenCalledTimes(failures)
  })

  it('keeps its messages if a refresh fails', async () => {
    push.inbox.next(['a', 'b', 'c'].map(id => message(id)))
    push.refreshInbox.mockRejectedValueOnce(new Error('on purpose'))
    await vi.advanceTimersByTimeAsync(0)
    await center.request.load()
    expect(center.messages.value).toMatchObject([{ id: 'a' }, { id: 'b' }, { id: 'c' }])
  })
})

describe('the phone’s channel', () => {
  const sent: ApiCall<unknown>[] = []
  let refusal: Error | undefined
  const send = async (operation: ApiCall<unknown>) => {
    sent.push(operation)
    if (refusal) throw refusal
  }
  const cloud = { send, session: { send }, main: { accessToken: 'token' }, userSignal: new AbortController().signal }
  let push: InMemoryPushNotificationService
  let airship: AirshipUseCase

  beforeEach(() => {
    sent.length = 0
    refusal = undefined
    push = new InMemoryPushNotificationService()
    push.areNotificationsEnabled = false
    airship = new AirshipUseCase(cloud as unknown as CloudProvider, push, createUserFolderForTests())
  })

  it('is registered until that succeeds, and unregistered with the token of the user who signs out', async () => {
    push.channelId = 'phone'
    refusal = new Error('outdoors')
    const log = vi.spyOn(AppLogger, 'i')
    await airship.registerPushEndpoint()
    expect(log).toHaveBeenCalledWith('Endpoint registration failed AirshipUseCaseError.cloudError')
    expect(push.areNotificationsEnabled).toBe(true)
    refusal = undefined
    for (let starts = 0; starts < 2; starts++) await airship.registerPushEndpoint()
    await airship.unregisterPushEndpoint()
    expect(sent.map(({ method, accessToken }) => [method, accessToken])).toEqual([
      ['POST', undefined],
      ['POST', undefined],
      ['DELETE', 'token'],
    ])
    expect(push.areNotificationsEnabled).toBe(false)
  })

  it('isn’t registered if there is no push service, and notifications stay enabled', async () => {
    await airship.registerPushEndpoint()
    expect([sent, push.areNotificationsEnabled]).toEqual([[], true])
  })
})

it('stops observing the inbox when the home closes, even if the user ID is still loading', () => {
  const inbox = new BehaviorSubject<readonly InboxMessageFromPushService[] | undefined>(undefined)
  const push = Object.assign(new InMemoryPushNotificationService(), { inbox })
  new MessageCenterUseCase(
    push,
    { getStoredUserId: () => new Promise(() => {}) },
    { addHandler: () => () => {} },
  ).dispose()
  expect(inbox.observed).toBe(false)
})
