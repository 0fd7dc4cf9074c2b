import { type GalleryDayItems, groupItemsByDate } from '../../models/gallery/gallery_day_items'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'

/** Media in the server's order, and grouped by date in the cameras' local time. */
export interface GalleryItemsByDate {
  readonly items: readonly GalleryItemModel[]
  readonly sections: readonly GalleryDayItems[]
}

/** The time by which the server sorts the list. */
export const timeOf = ({
  createdDateTime,
  uploadedTime,
}: Partial<Pick<GalleryItemModel, 'createdDateTime' | 'uploadedTime'>>): number =>
  Date.parse(createdDateTime ?? uploadedTime ?? '')

export function groupGalleryItemsByDate(all: readonly GalleryItemModel[]): GalleryItemsByDate {
  const items = withoutDuplicates(all)
  return { items, sections: groupItemsByDate(items) }
}

/**
 * Removes duplicates, since the user couldn't swipe past them. The app finds the current item by its GUID, so it
 * would always return to the first copy.
 */
function withoutDuplicates(items: readonly GalleryItemModel[]): readonly GalleryItemModel[] {
  const byGuid = new Map(items.map(item => [item.imageGuid, item]))
  return byGuid.size === items.length ? items : [...byGuid.values()]
}

/** Appends the next page. Items that the list already contains move to their new position. */
export function appendGalleryItems(lists: GalleryItemsByDate, next: readonly GalleryItemModel[]): GalleryItemsByDate {
  const page = withoutDuplicates(next)
  const added = new Set(page.map(item => item.imageGuid))
  const others = lists.items.filter(item => !added.has(item.imageGuid))
  if (others.length < lists.items.length) return groupGalleryItemsByDate([...others, ...page])
  // Add the page's items to the existing dates. Grouping the whole list again would take too long while the user
  // scrolls.
  const sections = [...lists.sections]
  for (const section of groupItemsByDate(page)) {
    const at = sections.findLastIndex(({ date }) => date.equals(section.date))
    const existing = sections[at]
    if (existing) sections[at] = { date: existing.date, items: [...existing.items, ...section.items] }
    else sections.push(section)
  }
  return { items: [...others, ...page], sections }
}

export function replaceGalleryItemsByGuid(
  lists: GalleryItemsByDate,
  fresh: readonly GalleryItemModel[],
): GalleryItemsByDate {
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

/** Updates the cameras of the items. Items whose camera hasn't changed stay the same objects. */
export function updateCamerasInGalleryItems(
  lists: GalleryItemsByDate,
  devices: ReadonlyMap<number, GalleryItemModel['device']>,
): GalleryItemsByDate {
  const hasChanged = (item: GalleryItemModel) => item.device !== (devices.get(item.deviceId) ?? item.device)
  if (!lists.items.some(hasChanged)) return lists
  const replaced = new Map(
    lists.items.filter(hasChanged).map(item => [item, { ...item, device: devices.get(item.deviceId) }]),
  )
  const replace = (items: readonly GalleryItemModel[]) => items.map(item => replaced.get(item) ?? item)
  return {
    items: replace(lists.items),
    sections: lists.sections.map(({ date, items }) => ({ date, items: replace(items) })),
  }
}

/** Removes items, and dates that have no items left. */
export function removeItems(
  lists: GalleryItemsByDate,
  isGone: (item: GalleryItemModel) => boolean,
): GalleryItemsByDate {
  const sections = lists.sections.flatMap(section => {
    const items = section.items.filter(item => !isGone(item))
    if (items.length === section.items.length) return [section]
    return items.length > 0 ? [{ date: section.date, items }] : []
  })
  return { items: lists.items.filter(item => !isGone(item)), sections }
}

/**
 * Updates an item from a response. Keeps details that the response lacks, since not every response contains all of
 * them.
 */
function mergeItem(shown: GalleryItemModel, fresh: GalleryItemModel): GalleryItemModel {
  return {
    ...fresh,
    device: shown.device ?? fresh.device,
    createdDateTime: shown.createdDateTime ?? fresh.createdDateTime,
    colorizedImageUrls: currentUrls(fresh.colorizedImageUrls, shown.colorizedImageUrls),
    enhancedColorizedImageUrls: currentUrls(fresh.enhancedColorizedImageUrls, shown.enhancedColorizedImageUrls),
    hqImageUrls: currentUrls(fresh.hqImageUrls, shown.hqImageUrls),
    animalRecognitionResults: fresh.animalRecognitionResults ?? shown.animalRecognitionResults,
  }
}

type Urls = readonly string[] | undefined

const currentUrls = (fresh: Urls, shown: Urls): Urls => (fresh?.some(url => url !== '') ? fresh : (shown ?? fresh))
