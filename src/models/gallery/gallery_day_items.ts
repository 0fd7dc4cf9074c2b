import type { GalleryItemModel } from './gallery_item_model'

export interface GalleryDayItems {
  readonly date: Temporal.PlainDate
  readonly items: readonly GalleryItemModel[]
}

/**
 * Groups items by day, in the order of the list. The day is that of the camera's local time. Items without a capture
 * time use the upload time, or the day of the previous item.
 */
export function groupItemsByDate(items: readonly GalleryItemModel[]): GalleryDayItems[] {
  const days = new Map<string, GalleryItemModel[]>()
  let day = Temporal.Now.plainDateISO().toString()
  for (const item of items) {
    // Groups by the text of the camera's local date, since parsing the date of every item would be slow.
    day = dayOf(item.createdDateTime) ?? dayOf(item.uploadedTime) ?? day
    const dayItems = days.get(day)
    if (dayItems) dayItems.push(item)
    else days.set(day, [item])
  }
  return [...days].map(([day, dayItems]) => ({ date: Temporal.PlainDate.from(day), items: dayItems }))
}

const dayOf = (time: string | undefined): string | undefined => time?.match(/^\d{4}-\d\d-\d\d(?=T)/)?.[0]
