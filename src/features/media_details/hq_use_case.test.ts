import { expect, it } from 'vitest'
import type { ApiCall } from '../../cloud/api_call'
import { AppFailure } from '../../kernel/failure'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { HqUseCase } from './hq_use_case'

const item = {
  type: 'animatedThumbnails',
  imageGuid: 'fox',
  deviceId: 1,
  device: { physicalDeviceIdentifier: 'cam', name: 'Creek' },
} as GalleryItemModel

it.each([
  ['the plan has videos left', { code: undefined, isAllowed: true }, 'done', ['request']],
  ['the plan is used up', { code: 'HqVideoSubscriptionLimit', isAllowed: true }, 'done', ['request', 'purchase']],
  ['the user wants to be asked', { code: 'HqVideoSubscriptionLimit', isAllowed: false }, 'videoLimit', ['request']],
  ['the camera is busy', { code: 'MaxPendingHqVideosPerDeviceReached', isAllowed: true }, 'pendingLimit', ['request']],
])(
  'buys a video by itself only after the plan has refused it: %s',
  async (_, { code, isAllowed }, outcome, expected) => {
    const sent: string[] = []
    const hq = new HqUseCase({
      cloud: {
        send: async <T>(_: ApiCall<T>) => {
          sent.push('request')
          if (code) throw new AppFailure('refused', 'no', { status: 400, code })
          return undefined as T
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
    expect([await hq.request(item), sent]).toEqual([outcome, expected])
  },
)
