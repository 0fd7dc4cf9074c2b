import type { GalleryItemModel } from './gallery_item_model'

/** What the cameras saw on one day. */
export interface DateSection {
  readonly date: Temporal.PlainDate
  readonly items: readonly GalleryItemModel[]
}

/**
 * Days in the order in which the list first has them. A picture's day is the one at its camera. An item without a
 * capture time belongs to no day.
 */
export function groupItemsByDate(items: readonly GalleryItemModel[]): DateSection[] {
  const days = new Map<string, GalleryItemModel[]>()
  for (const item of items) {
    // The text begins with the camera's own date; lists are long, so it is read once for a day, not for each item.
    const day = item.createdDateTime?.match(/^\d{4}-\d\d-\d\d(?=T)/)?.[0]
    if (day === undefined) continue
    const known = days.get(day)
    if (known) known.push(item)
    else days.set(day, [item])
  }
  return [...days].map(([day, dayItems]) => ({ date: Temporal.PlainDate.from(day), items: dayItems }))
}
