/*
 * Checks the grouping by day with five parsed items whose IDs are their positions in the list.
 */
import { expect, it } from 'vitest'
import * as z from 'zod/mini'
import { groupItemsByDate } from './gallery_day_items'
import { GalleryItemModel } from './gallery_item_model'

it('groups items by the camera’s local date; an item without a valid date stays with the previous one', () => {
  // In UTC the first two would swap days. The fourth has the shape of a date, so the parser has to
  // drop it, or `PlainDate.from` would throw. The last one rejoins the first day, although another
  // came between.
  const times = [
    '2024-05-02T00:30:00+02:00',
    '2024-05-01T23:30:00-05:00',
    undefined,
    '2024-13-45T08:00:00Z',
    '2024-05-02T08:00:00.5Z',
  ]
  const items = times.map((createdDateTime, at) =>
    z.parse(GalleryItemModel, { imageGuid: String(at), deviceId: 1, imageUrls: [], createdDateTime }),
  )
  const sections = groupItemsByDate(items).map(({ date, items }) => [
    date.toString(),
    items.map(({ imageGuid }) => imageGuid).join(),
  ])
  expect(sections).toEqual([
    ['2024-05-02', '0,4'],
    ['2024-05-01', '1,2,3'],
  ])
})
