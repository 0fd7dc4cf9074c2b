import { BehaviorSubject } from 'rxjs'
import { beforeEach, expect, it, vi } from 'vitest'
import type { CloudProvider } from '../../cloud/cloud_provider'
import { AppFailure } from '../../kernel/failure'
import { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { expectNoResourceLeaks } from '../../testing/expect_no_leaks'
import type { HighQualityMediaRequestOutcome } from './hq_use_case'
import { MediaActionsBloc } from './media_actions_bloc'
import type { GalleryItemsAndCurrentIndex } from './media_details_bloc'

const photo = (imageGuid: string, more: object = {}) =>
  GalleryItemModel.parse({ imageGuid, deviceId: 1, type: 'CameraPhoto', imageUrls: ['a.jpg'], ...more })

const untilTestEnds = expectNoResourceLeaks()
let items: GalleryItemModel[]
let place: BehaviorSubject<GalleryItemsAndCurrentIndex>
let hqOutcome: HighQualityMediaRequestOutcome
let answer: Promise<unknown>
let actions: MediaActionsBloc

const look = (index: number) => place.next({ items, index, hasNext: false })
const first = () => items[0] as GalleryItemModel

beforeEach(() => {
  items = [photo('a', { hqPhotoStatus: 'NotRequested' }), photo('b')]
  place = new BehaviorSubject<GalleryItemsAndCurrentIndex>({ items, index: 0, hasNext: false })
  hqOutcome = 'done'
  const gallery = {
    replace: (fresh: readonly GalleryItemModel[]) => {
      items = items.map(item => fresh.find(({ imageGuid }) => imageGuid === item.imageGuid) ?? item)
      look(place.value.index)
    },
    itemAt: (index: number) => items[index],
    indexOf: (guid: string) => items.findIndex(({ imageGuid }) => imageGuid === guid),
  }
  actions = untilTestEnds(
    new MediaActionsBloc({
      gallery,
      favorites: { update: vi.fn() },
      details: { place, ignoreRemoval: vi.fn(), reload: async () => undefined },
      cloud: { send: (() => answer) as CloudProvider['send'] },
      hq: { request: async () => hqOutcome, cancel: async () => hqOutcome },
      deletion: { deleteItem: async () => true },
      gatekeeper: { isOn: () => false },
      devices: { cameras: { find: () => undefined } },
      analytics: { track: vi.fn() },
    } as never),
  )
})

it('shows a request as pending if the server has or may have accepted it, but not if it was refused', async () => {
  hqOutcome = 'photoLimit'
  expect([await actions.requestHq(first()), first().hqPhotoStatus]).toEqual(['photoLimit', 'notRequested'])
  for (const outcome of ['done', 'unclear'] as const) {
    hqOutcome = outcome
    expect([await actions.requestHq(first()), first().hqPhotoStatus]).toEqual([outcome, 'pending'])
    hqOutcome = 'done'
    expect([await actions.cancelHq(first()), first().hqPhotoStatus]).toEqual(['done', 'notRequested'])
  }
})

it('shows new colors only while their photo is on the screen, and the next photo without colors', async () => {
  const colored = { enhancedColorizedImageUrl: 'enhanced.jpg', colorizedImageUrls: ['colored.jpg'] }
  const versions: string[] = []
  const subscription = actions.colorization.subscribe(({ guid, version }) => versions.push(`${guid} ${version}`))

  answer = Promise.resolve(colored)
  await actions.recolor(first())
  for (let turn = 0; turn < 3; turn++) await actions.recolor(first())
  subscription.unsubscribe()
  expect(versions.slice(-4)).toEqual(['a enhanced', 'a colorized', 'a none', 'a enhanced'])

  look(1)
  const late = actions.recolor(items[1] as GalleryItemModel)
  look(0)
  await late
  expect(actions.colorization.value).toEqual({ guid: 'a', version: 'none' })
  expect(items[1]?.colorizedImageUrls).toEqual(['colored.jpg'])

  look(1)
  items = [first(), photo('b')]
  answer = Promise.reject(new AppFailure('refused', 'none to be had'))
  await expect(actions.recolor(items[1] as GalleryItemModel)).rejects.toThrow('none to be had')
  expect(actions.coloring.value.size).toBe(0)
})
