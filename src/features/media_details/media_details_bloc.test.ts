import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { Paging } from '../../domain/gallery/gallery_bloc'
import type { ImageLists } from '../../domain/gallery/gallery_list'
import { type Loadable, ready } from '../../kernel/state'
import { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { expectNoLeaks } from '../../testing/expect_no_leaks'
import { MediaDetailsBloc, type ViewedGallery } from './media_details_bloc'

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
  ready({ items, sections: [], source: 'cloud', expectedNew: 0, lastSeen: undefined })
const named = (count: number) => Array.from({ length: count }, (_, index) => item(`photo ${index}`))

class Gallery implements ViewedGallery {
  imageLists = new BehaviorSubject<Loadable<ImageLists>>(lists(named(20)))
  paging = new BehaviorSubject<Paging>('idle')
  total = new BehaviorSubject<number | undefined>(60)
  loadMore = vi.fn(async () => this.paging.next('loading'))
  reloadItem = vi.fn(async (given: GalleryItemModel): Promise<GalleryItemModel | undefined> => given)
  revealIndex = vi.fn()
  indexOf = (guid: string) => this.items.findIndex(({ imageGuid }) => imageGuid === guid)

  get items() {
    return this.imageLists.value.data?.items ?? []
  }
  show(items: readonly GalleryItemModel[], paging: Paging = 'idle') {
    this.paging.next(paging)
    this.imageLists.next(lists(items))
  }
}

const own = expectNoLeaks()
let gallery: Gallery
const open = (position: number, guid?: string) =>
  own(new MediaDetailsBloc(gallery, guid === undefined ? { position } : { position, guid }))
const shown = ({ place }: MediaDetailsBloc) => place.value.items[place.value.index]?.imageGuid

beforeEach(() => {
  vi.useFakeTimers()
  gallery = new Gallery()
})
afterEach(() => {
  vi.useRealTimers()
})

describe('the place in the list', () => {
  it('is the last item when the list has become shorter than the place that was tapped', () => {
    expect(shown(open(30))).toBe('photo 19')
  })

  it('stays at the same item when others arrive above it or leave', () => {
    const bloc = open(0, 'photo 7')
    gallery.show([item('new'), ...gallery.items.slice(3)])
    expect([shown(bloc), bloc.place.value.index]).toEqual(['photo 7', 5])
  })

  it('goes to what took the place of an item that is gone, or one back at the end', () => {
    const bloc = open(18)
    gallery.show(gallery.items.filter(({ imageGuid }) => imageGuid !== 'photo 18'))
    expect(shown(bloc)).toBe('photo 19')
    gallery.show(gallery.items.slice(0, -1))
    expect(shown(bloc)).toBe('photo 17')
  })

  it('is told to the grid with every step', () => {
    open(7).step(1)
    expect(gallery.revealIndex).toHaveBeenLastCalledWith(8)
  })
})

describe('the end of the list', () => {
  it('is a page that waits for more, and then shows it', () => {
    const bloc = open(19)
    expect(gallery.loadMore).toHaveBeenCalled()
    bloc.step(1)
    expect([shown(bloc), bloc.place.value.index, bloc.canStep(1)]).toEqual([undefined, 20, false])
    gallery.show(named(22))
    expect(shown(bloc)).toBe('photo 20')
  })

  it('asks again when the list was loaded anew meanwhile and ends sooner', () => {
    const bloc = open(19)
    bloc.step(1)
    gallery.loadMore.mockClear()
    gallery.show(named(10))
    expect(gallery.loadMore).toHaveBeenCalled()
    gallery.show(named(20))
    expect(shown(bloc)).toBe('photo 10')
  })

  it('is the last item when nothing more will come', () => {
    const bloc = open(19)
    bloc.step(1)
    gallery.paging.next('complete')
    expect([shown(bloc), bloc.canStep(1)]).toEqual(['photo 19', false])
  })

  it('is the last item after a failure; only the user tries again', () => {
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

  it('that arrive late change the item in the list, not the one on the screen', async () => {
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

  it('tell that the cloud doesn’t have the item any more, but not when only the list was loaded anew', async () => {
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

  it('are asked for only where the user stays, and not awaited after a failure', async () => {
    gallery.show([bare('a'), bare('b'), item('c')])
    gallery.reloadItem.mockResolvedValue(undefined)
    const bloc = open(0)
    bloc.step(1)
    await vi.runAllTimersAsync()
    expect(gallery.reloadItem.mock.calls.map(([{ imageGuid }]) => imageGuid)).toEqual(['b'])
    expect([...bloc.withoutDetails.value]).toEqual(['b'])

    // Who opens the information has them asked for once more.
    gallery.reloadItem.mockResolvedValue(item('b'))
    bloc.loadMissingDetails()
    await vi.runAllTimersAsync()
    expect([...bloc.withoutDetails.value]).toEqual([])
  })
})
