import type { GalleryItemModel } from './gallery_item_model'

/** What the cameras saw on one day. */
export interface DateSection {
  readonly date: Temporal.PlainDate
  readonly items: readonly GalleryItemModel[]
}

/**
 * Days in the order in which the list first has them. A photo's day is the one at its camera; one without a capture time
 * goes by its upload, or stays with the photo before it.
 */
export function groupItemsByDate(items: readonly GalleryItemModel[]): DateSection[] {
  const days = new Map<string, GalleryItemModel[]>()
  let day = Temporal.Now.plainDateISO().toString()
  for (const item of items) {
    // The text begins with the camera's own date; lists are long, so it is read once for a day, not for each item.
    day = dayOf(item.createdDateTime) ?? dayOf(item.uploadedTime) ?? day
    const known = days.get(day)
    if (known) known.push(item)
    else days.set(day, [item])
  }
  return [...days].map(([day, dayItems]) => ({ date: Temporal.PlainDate.from(day), items: dayItems }))
}

const dayOf = (time: string | undefined): string | undefined => time?.match(/^\d{4}-\d\d-\d\d(?=T)/)?.[0]
