/*
 * Checks the grid's geometry with plain data, without rendering anything. Most cases share one
 * layout of two days, whose pixel positions can be worked out by hand. The others build their own
 * layouts to test shared rows, window widths and placeholders, or simulate rendering step by step.
 */
import { expect, it } from 'vitest'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import {
  findGalleryItemAtScrollPosition,
  getGalleryItemTopPx,
  getNextGridRangeToRender,
  getTileIndexRangeToRender,
  layOutGrid,
} from './grid_layout'

/**
 * Only `imageGuid` is filled in, and the cast hides the rest. The ID combines date and index, so
 * an expected value such as `2024-05-02/3` names the fourth item of that day.
 */
const day = (date: string, count: number) => ({
  date: Temporal.PlainDate.from(date),
  items: Array.from({ length: count }, (_, index) => ({ imageGuid: `${date}/${index}` }) as GalleryItemModel),
})
// A grid with 3 columns. In pixels, each tile is 114 by 64, each row is 72 high, and each heading is 40 high.
const layout = layOutGrid({ sections: [day('2024-05-02', 7), day('2024-05-01', 1)], expectedNew: 0 }, 'small', 358)

it('finds the item at a position, and the position of an item', () => {
  expect(layout).toMatchObject({ rowPx: 72, heightPx: 40 + 3 * 72 + 40 + 72 })
  // The first row covers 40 to 111, and 112 starts the next. The first day ends at 256, so 257
  // lies in the second day's heading, which counts as its first row at 256 + 40 = 296.
  for (const [heightPx, guid, rowTopPx] of [
    [0, '2024-05-02/0', 40],
    [111, '2024-05-02/0', 40],
    [112, '2024-05-02/3', 112],
    [257, '2024-05-01/0', 296],
  ] as const) {
    expect(findGalleryItemAtScrollPosition(layout, heightPx)).toMatchObject({ item: { imageGuid: guid }, rowTopPx })
  }
  // Index 6 is in the third row: 40 + 2 * 72 = 184.
  expect(getGalleryItemTopPx(layout, '2024-05-02/6')).toBe(184)
  expect(getGalleryItemTopPx(layout, 'gone')).toBeUndefined()
})

it('puts short days next to each other if they fit into a row', () => {
  const counts = [1, 1, 1, 2, 2, 1, 5, 1, 3]
  const shared = layOutGrid(
    { sections: counts.map((count, at) => day(`2024-05-${20 - at}`, count)), expectedNew: 0 },
    'small',
    358,
  )
  const rowPx = 40 + 72
  // Three days of 1 fill the first row. The two days of 2 can't share one, but the second leaves a
  // column for the next day. The day of 5 takes two rows under one heading, which adds 72 to the
  // positions after it.
  expect(shared.days.map(({ topPx, column, columns }) => [topPx / rowPx, column, columns])).toEqual([
    [0, 0, 1],
    [0, 1, 1],
    [0, 2, 1],
    [1, 0, 3],
    [2, 0, 2],
    [2, 2, 1],
    [3, 0, 3],
    [4 + 72 / rowPx, 0, 3],
    [5 + 72 / rowPx, 0, 3],
  ])
  expect(getGalleryItemTopPx(shared, '2024-05-18/0')).toBe(40)
  expect(findGalleryItemAtScrollPosition(shared, 2 * rowPx)?.item.imageGuid).toBe('2024-05-16/0')
})

// Both days would fit into one row, but a heading of 170 is wider than a tile of 114.
it('starts a new row for each day if its heading is wider than a photo', () => {
  const sections = [day('2024-05-02', 1), day('2024-05-01', 1)]
  const { days } = layOutGrid({ sections, expectedNew: 0 }, 'small', 358, true, 170)
  expect(days.map(({ column, columns }) => [column, columns])).toEqual([
    [0, 3],
    [0, 3],
  ])
})

it('has more columns in a wide window', () => {
  // Divided by 400 and rounded, the widths give 1, 2 and 3 times the three columns of a phone.
  const columns = [358, 812, 1168].map(
    widthPx => layOutGrid({ sections: [], expectedNew: 0 }, 'small', widthPx).columns,
  )
  expect(columns).toEqual([3, 6, 9])
})

it('renders whole rows, and none of a day outside of the range', () => {
  const [first, second] = layout.days
  if (!first || !second) throw new Error('no days')
  expect(getTileIndexRangeToRender(first, layout, 100, 120)).toEqual([0, 6])
  // 190 is in the third row, which starts at index 6. The end is cut to the day's 7 items.
  expect(getTileIndexRangeToRender(first, layout, 190, 400)).toEqual([6, 7])
  expect(getTileIndexRangeToRender(second, layout, 0, 200)).toEqual([0, 0])
})

it('reserves placeholders for new media in today’s section, which it adds if necessary', () => {
  // The layout reads the current date itself, so fixed dates wouldn't work here.
  const today = Temporal.Now.plainDateISO().toString()
  const places = (dates: readonly string[]) =>
    layOutGrid({ sections: dates.map(date => day(date, 2)), expectedNew: 4 }, 'small', 358).days.map(
      ({ placeholderCount, items }) => [placeholderCount, items.length],
    )
  expect(places([today, '2024-05-01'])).toEqual([
    [4, 2],
    [0, 2],
  ])
  // A camera in a time zone further east may be a day ahead.
  const tomorrow = Temporal.Now.plainDateISO().add({ days: 1 }).toString()
  expect(places([tomorrow, today])).toEqual([
    [4, 2],
    [0, 2],
  ])
  expect(places(['2024-05-01'])).toEqual([
    [4, 0],
    [0, 2],
  ])
})

it('renders in small steps, starting with the visible rows', () => {
  const seen = { fromPx: 5000, toPx: 5800 }
  const wanted = { fromPx: 4600, toPx: 6200 }
  // The starts lie outside the wanted part, overlap its lower end, and overlap its upper end.
  for (const start of [
    { fromPx: 0, toPx: 1200 },
    { fromPx: 5500, toPx: 7000 },
    { fromPx: 3000, toPx: 5100 },
  ]) {
    let drawn = start
    // From the first start, 8 steps suffice. The remaining ones check that a finished range stays
    // unchanged.
    for (let step = 0; step < 20; step++) {
      const next = getNextGridRangeToRender(drawn, seen, wanted, 220)
      const kept = Math.max(0, Math.min(drawn.toPx, next.toPx) - Math.max(drawn.fromPx, next.fromPx))
      expect(next.toPx - next.fromPx - kept).toBeLessThanOrEqual(220)
      // Rows beyond the screen may be added only once all visible rows are drawn.
      const isBeyond = next.fromPx < Math.min(drawn.fromPx, seen.fromPx) || next.toPx > Math.max(drawn.toPx, seen.toPx)
      if (isBeyond) expect(drawn.fromPx <= seen.fromPx && drawn.toPx >= seen.toPx).toBe(true)
      drawn = next
    }
    expect(drawn).toEqual(wanted)
  }
})
