import { type DateSection, groupItemsByDate } from '../../models/gallery/date_sections'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'

/** Media in the cloud's order, and by the days of the cameras. */
export interface DatedItems {
  readonly items: readonly GalleryItemModel[]
  readonly sections: readonly DateSection[]
}

export function datedItems(all: readonly GalleryItemModel[]): DatedItems {
  const items = withoutDoubles(all)
  return { items, sections: groupItemsByDate(items) }
}

/** Who swipes from one to the next would never get past an item that comes twice. */
function withoutDoubles(items: readonly GalleryItemModel[]): readonly GalleryItemModel[] {
  const byGuid = new Map(items.map(item => [item.imageGuid, item]))
  return byGuid.size === items.length ? items : [...byGuid.values()]
}

/** An item that was there already moves to its new place: the list has shifted in the cloud. */
export function appendPage(lists: DatedItems, next: readonly GalleryItemModel[]): DatedItems {
  const page = withoutDoubles(next)
  const added = new Set(page.map(item => item.imageGuid))
  const former = lists.items.filter(item => !added.has(item.imageGuid))
  if (former.length < lists.items.length) return datedItems([...former, ...page])
  // The usual way touches the last days only: lists get long, and this happens while the user scrolls.
  const sections = [...lists.sections]
  for (const section of groupItemsByDate(page)) {
    const at = sections.findLastIndex(({ date }) => date.equals(section.date))
    const known = sections[at]
    if (known) sections[at] = { date: known.date, items: [...known.items, ...section.items] }
    else sections.push(section)
  }
  return { items: [...former, ...page], sections }
}

/** Puts fresh copies in the places of the items that they belong to. */
export function replaceItems(lists: DatedItems, fresh: readonly GalleryItemModel[]): DatedItems {
  const byGuid = new Map(fresh.map(item => [item.imageGuid, item]))
  const replaced = new Map<GalleryItemModel, GalleryItemModel>()
  const items = lists.items.map(item => {
    const update = byGuid.get(item.imageGuid)
    if (!update) return item
    const merged = mergeItem(item, update)
    replaced.set(item, merged)
    return merged
  })
  const sections = lists.sections.map(section =>
    section.items.some(item => replaced.has(item))
      ? { date: section.date, items: section.items.map(item => replaced.get(item) ?? item) }
      : section,
  )
  return { items, sections }
}

/** Each item with what is known of its camera by now. Those whose camera tells the same stay the same objects. */
export function withDevices(lists: DatedItems, devices: ReadonlyMap<number, GalleryItemModel['device']>): DatedItems {
  const isOther = (item: GalleryItemModel) => item.device !== (devices.get(item.deviceId) ?? item.device)
  if (!lists.items.some(isOther)) return lists
  const replaced = new Map(
    lists.items.filter(isOther).map(item => [item, { ...item, device: devices.get(item.deviceId) }]),
  )
  const replace = (items: readonly GalleryItemModel[]) => items.map(item => replaced.get(item) ?? item)
  return {
    items: replace(lists.items),
    sections: lists.sections.map(({ date, items }) => ({ date, items: replace(items) })),
  }
}

/** Days that are left empty go as well. */
export function removeItems(lists: DatedItems, isGone: (item: GalleryItemModel) => boolean): DatedItems {
  const sections = lists.sections.flatMap(section => {
    const items = section.items.filter(item => !isGone(item))
    if (items.length === section.items.length) return [section]
    return items.length > 0 ? [{ date: section.date, items }] : []
  })
  return { items: lists.items.filter(item => !isGone(item)), sections }
}

/** What the cloud has told of an item before and leaves out now stays as it was. */
function mergeItem(shown: GalleryItemModel, fresh: GalleryItemModel): GalleryItemModel {
  return {
    ...fresh,
    device: shown.device ?? fresh.device,
    createdDateTime: shown.createdDateTime ?? fresh.createdDateTime,
    colorizedImageUrls: known(fresh.colorizedImageUrls, shown.colorizedImageUrls, fresh.colorizedImageUrl),
    enhancedColorizedImageUrls: known(
      fresh.enhancedColorizedImageUrls,
      shown.enhancedColorizedImageUrls,
      fresh.enhancedColorizedImageUrl,
    ),
    hqImageUrls: known(
      fresh.hqImageUrls,
      fresh.type === 'animatedThumbnails' ? shown.hqImageUrls : undefined,
      fresh.hqImageUrl,
    ),
    animalRecognitionResults: fresh.animalRecognitionResults ?? shown.animalRecognitionResults,
  }
}

type Urls = readonly string[] | undefined

function known(fresh: Urls, shown: Urls, single: string | undefined): Urls {
  if (hasUrls(fresh)) return fresh
  if (hasUrls(shown)) return shown
  return single ? [single] : fresh
}

const hasUrls = (urls: Urls): boolean => urls?.some(url => url !== '') ?? false
