import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { ImageLists, PagingState } from '../../domain/gallery/gallery_media_store'
import { createLoadedState, type Loadable } from '../../kernel/state'
import { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { expectNoResourceLeaks } from '../../testing/expect_no_leaks'
import { type GalleryBlocUsedByMediaDetails, MediaDetailsBloc } from './media_details_bloc'

const item = (imageGuid: string, more: Partial<GalleryItemModel> = {}): GalleryItemModel => ({
  ...GalleryItemModel.parse({
    imageGuid,
    deviceId: 1,
    imageUrls: [],
    deviceName: 'Creek',
    animalRecognitionResults: [],
  }),
  ...more,
})
const lists = (items: readonly GalleryItemModel[]): Loadable<ImageLists> =>
  createLoadedState({ items, sections: [], source: 'cloud', expectedNew: 0, lastSeen: undefined })
const named = (count: number) => Array.from({ length: count }, (_, index) => item(`photo ${index}`))

class Gallery implements GalleryBlocUsedByMediaDetails {
  imageLists = new BehaviorSubject<Loadable<ImageLists>>(lists(named(20)))
  paging = new BehaviorSubject<PagingState>('idle')
  total = new BehaviorSubject<number | undefined>(60)
  loadMore = vi.fn(async () => this.paging.next('loading'))
  reloadItem = vi.fn(async (given: GalleryItemModel): Promise<GalleryItemModel | undefined> => given)
  revealIndex = vi.fn()
  indexOf = (guid: string) => this.items.findIndex(({ imageGuid }) => imageGuid === guid)

  get items() {
    return this.imageLists.value.data?.items ?? []
  }
  show(items: readonly GalleryItemModel[], paging: PagingState = 'idle') {
    this.paging.next(paging)
    this.imageLists.next(lists(items))
  }
}

const untilTestEnds = expectNoResourceLeaks()
let gallery: Gallery
const open = (position: number, guid?: string) =>
  untilTestEnds(new MediaDetailsBloc(gallery, guid === undefined ? { position } : { position, guid }))
const shown = ({ place }: MediaDetailsBloc) => place.value.items[place.value.index]?.imageGuid

beforeEach(() => {
  vi.useFakeTimers()
  gallery = new Gallery()
})
afterEach(() => {
  vi.useRealTimers()
})

describe('the position in the list', () => {
  it('is the last item if the list has become shorter than the tapped position', () => {
    expect(shown(open(30))).toBe('photo 19')
  })

  it('stays at the same item when others are added or removed above it', () => {
    const bloc = open(0, 'photo 7')
    gallery.show([item('new'), ...gallery.items.slice(3)])
    expect([shown(bloc), bloc.place.value.index]).toEqual(['photo 7', 5])
  })

  it('moves to the next item if the current one is removed, or to the previous one at the end', () => {
    const bloc = open(18)
    gallery.show(gallery.items.filter(({ imageGuid }) => imageGuid !== 'photo 18'))
    expect(shown(bloc)).toBe('photo 19')
    gallery.show(gallery.items.slice(0, -1))
    expect(shown(bloc)).toBe('photo 17')
  })

  it('is passed to the grid with every step', () => {
    open(7).step(1)
    expect(gallery.revealIndex).toHaveBeenLastCalledWith(8)
  })
})

describe('the end of the list', () => {
  it('is a waiting page, which shows the next item when it is loaded', () => {
    const bloc = open(19)
    expect(gallery.loadMore).toHaveBeenCalled()
    bloc.step(1)
    expect([shown(bloc), bloc.place.value.index, bloc.canStep(1)]).toEqual([undefined, 20, false])
    gallery.show(named(22))
    expect(shown(bloc)).toBe('photo 20')
  })

  it('requests more items again if the list was reloaded and is shorter now', () => {
    const bloc = open(19)
    bloc.step(1)
    gallery.loadMore.mockClear()
    gallery.show(named(10))
    expect(gallery.loadMore).toHaveBeenCalled()
    gallery.show(named(20))
    expect(shown(bloc)).toBe('photo 10')
  })

  it('is the last item if there are no more on the server', () => {
    const bloc = open(19)
    bloc.step(1)
    gallery.paging.next('complete')
    expect([shown(bloc), bloc.canStep(1)]).toEqual(['photo 19', false])
  })

  it('is the last item after a failure, which only the user can retry', () => {
    const bloc = open(19)
    bloc.step(1)
    gallery.loadMore.mockClear()
    gallery.paging.next('failed')
    expect(shown(bloc)).toBe('photo 19')
    expect(gallery.loadMore).not.toHaveBeenCalled()
    bloc.step(1)
    expect(gallery.loadMore).toHaveBeenCalledOnce()
  })
})

describe('details', () => {
  const bare = (guid: string) => item(guid, { animalRecognitionResults: undefined })

  it('that arrive late update their item in the list, not the one on the screen', async () => {
    gallery.show([bare('a'), item('b')])
    const bloc = open(0)
    gallery.reloadItem.mockImplementation(async given => {
      gallery.show([item('a', { description: 'by the creek' }), item('b')])
      return { ...given, animalRecognitionResults: [] }
    })
    vi.advanceTimersByTime(300)
    bloc.step(1)
    await vi.runAllTimersAsync()
    expect(shown(bloc)).toBe('b')
    expect(bloc.place.value.items[0]?.description).toBe('by the creek')
  })

  it('reveal that the item was deleted on the server, but not if it is only missing in a reloaded list', async () => {
    const events: string[] = []
    for (const isKnown of [true, false]) {
      gallery.show([item('a'), bare('b')])
      const bloc = open(1)
      bloc.events.subscribe(event => events.push(`${event} ${isKnown}`))
      gallery.reloadItem.mockImplementationOnce(async given => {
        gallery.show([item('a')])
        return isKnown ? item(given.imageGuid) : undefined
      })
      await vi.runAllTimersAsync()
      bloc.dispose()
    }
    expect(events).toEqual(['vanished false'])
  })

  it('are loaded only if the user stays at an item, and again after a failure', async () => {
    gallery.show([bare('a'), bare('b'), item('c')])
    gallery.reloadItem.mockResolvedValue(undefined)
    const bloc = open(0)
    bloc.step(1)
    await vi.runAllTimersAsync()
    expect(gallery.reloadItem.mock.calls.map(([{ imageGuid }]) => imageGuid)).toEqual(['b'])
    expect(bloc.details.value.status).toBe('failed')

    // When the user opens the information about a photo, the missing details are requested again.
    gallery.reloadItem.mockResolvedValue(item('b'))
    await bloc.details.load()
    expect(gallery.reloadItem).toHaveBeenCalledTimes(2)
    expect(bloc.details.value.status).toBe('ready')
  })

  it('are loaded again if the list was reloaded', async () => {
    gallery.show([item('a')])
    open(0)
    gallery.show([bare('a')])
    await vi.runAllTimersAsync()
    expect(gallery.reloadItem).toHaveBeenCalledOnce()
  })

  it.each([
    ['the details', [bare('new'), bare('a')], 'a', []],
    ['that the item was deleted', [bare('b')], 'b', ['vanished']],
  ])('load when the server’s list replaces the one on the phone: %s', async (_, loaded, shownAfterwards, expected) => {
    const { data } = lists([bare('a')])
    if (data) gallery.imageLists.next({ status: 'loading', data: { ...data, source: 'cache' } })
    gallery.reloadItem.mockImplementation(async ({ imageGuid }) =>
      gallery.indexOf(imageGuid) < 0 ? undefined : item(imageGuid),
    )
    const events: string[] = []
    const bloc = open(0)
    bloc.events.subscribe(event => events.push(event))
    gallery.show(loaded)
    await vi.runAllTimersAsync()
    expect([shown(bloc), events]).toEqual([shownAfterwards, expected])
    expect(gallery.reloadItem).toHaveBeenLastCalledWith(bare(shownAfterwards))
  })
})
