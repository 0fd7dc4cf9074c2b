import { describe, expect, it } from 'vitest'
import type { ApiCall } from '../../cloud/api_call'
import { AppFailure } from '../../kernel/failure'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { waitForPendingPromises } from '../../testing/wait_for_pending_promises'
import { HqUseCase } from './hq_use_case'

const item = {
  type: 'animatedThumbnails',
  imageGuid: 'fox',
  deviceId: 1,
  device: { physicalDeviceIdentifier: 'cam', name: 'Creek' },
} as GalleryItemModel

interface Server {
  /** Responds to a request for the video. Rejects if the server refuses it. */
  readonly respond: () => Promise<void>
  readonly isAllowed?: boolean
  /** The status of the video. `unknown` if it can't be loaded. */
  readonly status?: GalleryItemModel['hqPhotoStatus'] | 'unknown'
}

/** Creates the use case, and a list to which it adds what it has sent. */
function createHqUseCase({ respond, isAllowed = true, status = 'notRequested' }: Server) {
  const sent: string[] = []
  const hq = new HqUseCase({
    cloud: {
      send: async <T>({ method }: ApiCall<T>) => {
        sent.push(method === 'GET' ? 'check' : 'request')
        if (method === 'GET' && status === 'unknown') throw new AppFailure('unreachable', 'no signal')
        if (method === 'GET') return { hqPhotoStatus: status }
        return respond()
      },
    },
    gatekeeper: { isOn: () => false },
    devices: { cameras: { find: () => undefined } },
    analytics: { track: () => {} },
    automaticPurchases: { isAllowedFor: async () => isAllowed },
    purchases: {
      pay: async () => {
        sent.push('purchase')
        return { outcome: 'paid' }
      },
    },
  } as never)
  return { hq, sent }
}

const refuse = (code: string) => async () => {
  throw new AppFailure('refused', 'no', { status: 400, code })
}
const refuseForLimit = refuse('HqVideoSubscriptionLimit')

describe('buys a video by itself only after the plan has refused it', () => {
  it.each<[string, Server, string, string[]]>([
    ['the plan has videos left', { respond: async () => {} }, 'done', ['request']],
    ['the plan is used up', { respond: refuseForLimit }, 'done', ['request', 'check', 'purchase']],
    ['the user wants to be asked', { respond: refuseForLimit, isAllowed: false }, 'videoLimit', ['request']],
    ['the camera is busy', { respond: refuse('MaxPendingHqVideosPerDeviceReached') }, 'pendingLimit', ['request']],
    [
      'an earlier request got the last video',
      { respond: refuseForLimit, status: 'pending' },
      'done',
      ['request', 'check'],
    ],
  ])('%s', async (_, server, outcome, expected) => {
    const { hq, sent } = createHqUseCase(server)
    expect([await hq.request(item), sent]).toEqual([outcome, expected])
  })
})

it.each<[string, Server['status'], string, string[]]>([
  ['buys it if it’s still missing', 'notRequested', 'done', ['check', 'purchase']],
  ['doesn’t pay again if another phone has just bought it', 'pending', 'done', ['check']],
  ['doesn’t pay if its status can’t be loaded', 'unknown', 'failed', ['check']],
])('when the user accepts the price of a video: %s', async (_, status, outcome, expected) => {
  const { hq, sent } = createHqUseCase({ respond: refuseForLimit, status })
  expect([await hq.request(item, true), sent]).toEqual([outcome, expected])
})

it('offers a video at once, also when the user declined the first offer', async () => {
  const { hq, sent } = createHqUseCase({ respond: refuseForLimit, isAllowed: false })
  expect([await hq.request(item), await hq.request(item)]).toEqual(['videoLimit', 'videoLimit'])
  expect(sent).toEqual(['request', 'request'])
})

it('doesn’t offer to buy a video that another request has got', async () => {
  let isRefused = false
  const respond = async () => (isRefused ? refuseForLimit() : undefined)
  const { hq } = createHqUseCase({ respond, isAllowed: false, status: 'pending' })
  await hq.request(item)
  isRefused = true
  expect(await hq.request(item)).toBe('done')
})

it('buys nothing for an accepted offer if the user has stopped waiting and then declined the next one', async () => {
  const { hq, sent } = createHqUseCase({ respond: refuseForLimit, isAllowed: false })
  const results = [hq.request(item, true), hq.request(item)]
  expect(await Promise.all(results)).toEqual(['videoLimit', 'videoLimit'])
  expect(sent).not.toContain('purchase')
})

it.each([
  ['first', [0, 1]],
  ['last', [1, 0]],
])('buys a video once if it was requested twice and the first request is refused %s', async (_, order) => {
  const refusals: (() => void)[] = []
  const respond = () => new Promise<void>(resolve => refusals.push(resolve)).then(refuseForLimit)
  const { hq, sent } = createHqUseCase({ respond })
  const results = [hq.request(item), hq.request(item)]
  for (const index of order) {
    refusals[index]?.()
    await waitForPendingPromises()
  }
  expect(await Promise.all(results)).toEqual(['done', 'done'])
  expect(sent.filter(each => each !== 'check')).toEqual(['request', 'request', 'purchase'])
})
