import type { GalleryDayItems } from '../../models/gallery/gallery_day_items'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import type { GalleryViewMode } from './tile_sizes'

/** The number of columns for each tile size, on a phone in portrait orientation. */
const columnsOf: Readonly<Record<GalleryViewMode, number>> = { small: 3, medium: 2, large: 1 }
const phonePx = 400

/** The number of columns. Wide windows have more columns, not larger tiles. */
export const getGalleryColumnCount = (mode: GalleryViewMode, widthPx: number): number =>
  columnsOf[mode] * Math.max(1, Math.round(widthPx / phonePx))

export const tileGapPx = 8
const dayHeadingPx = 40
const aspectRatio = 16 / 9

/**
 * A day in the gallery's grid, with its position. While new photos are loading, the newest day begins with
 * placeholders for them.
 */
export interface GalleryDayLayout extends GalleryDayItems {
  readonly placeholderCount: number
  /** The number of photos and videos of the days before this one in the list. */
  readonly itemsAbove: number
  /**
   * Index of the column in which the day's first photo is. It isn't 0 if the day is in the same row as the day before
   * it in the list.
   */
  readonly column: number
  readonly columns: number
  readonly sharesRow: boolean
  readonly topPx: number
  readonly heightPx: number
}

/** The width of a day's heading at 100 % text size. */
export const unscaledDayHeadingWidthPx = 90

/**
 * The positions of everything in the grid. All rows have the same height. Consecutive days share a row if their
 * photos fit into it.
 */
export interface GalleryGridLayout {
  readonly columns: number
  readonly tileWidthPx: number
  readonly tilePx: number
  readonly rowPx: number
  /** The height of a day's heading. 0 if the grid isn't grouped by day. */
  readonly headerPx: number
  readonly heightPx: number
  readonly days: readonly GalleryDayLayout[]
}

interface Content {
  readonly sections: readonly GalleryDayItems[]
  readonly expectedNew: number
}

export function layOutGrid(
  { sections, expectedNew }: Content,
  mode: GalleryViewMode,
  widthPx: number,
  isByDay = true,
  nameWidthPx = unscaledDayHeadingWidthPx,
): GalleryGridLayout {
  const headerPx = isByDay ? dayHeadingPx : 0
  const columns = getGalleryColumnCount(mode, widthPx)
  const tileWidthPx = (widthPx - tileGapPx * (columns - 1)) / columns
  const tilePx = Math.round(tileWidthPx / aspectRatio)
  const rowPx = tilePx + tileGapPx
  const all = isByDay ? withPlaceholders(sections, expectedNew) : asOneDay(sections, expectedNew)
  // Days only share a row if each heading fits above a single tile. Large text can be too wide for this.
  const mayShare = tileWidthPx >= nameWidthPx
  let bottomPx = 0
  /**
   * The number of occupied columns in the last row. Determines whether the photos of the next day fit into the same
   * row.
   */
  let usedColumns = columns
  let itemsAbove = 0
  const placed = all.map(day => {
    const places = day.items.length + day.placeholderCount
    const heightPx = headerPx + Math.ceil(places / columns) * rowPx
    const column = mayShare && usedColumns + places <= columns ? usedColumns : 0
    const topPx = column > 0 ? bottomPx - heightPx : bottomPx
    bottomPx = topPx + heightPx
    usedColumns = column + places
    itemsAbove += day.items.length
    return { ...day, itemsAbove: itemsAbove - day.items.length, column, topPx, heightPx }
  })
  const days = placed.map((day, at): GalleryDayLayout => {
    const end = placed[at + 1]?.column || columns
    return { ...day, columns: end - day.column, sharesRow: end - day.column < columns }
  })
  return { columns, tileWidthPx, tilePx, rowPx, headerPx, heightPx: bottomPx, days }
}

const asOneDay = (sections: readonly GalleryDayItems[], expectedNew: number) => [
  { date: Temporal.Now.plainDateISO(), items: sections.flatMap(({ items }) => items), placeholderCount: expectedNew },
]

function withPlaceholders(sections: readonly GalleryDayItems[], expectedNew: number) {
  const [first] = sections
  const today = Temporal.Now.plainDateISO()
  // Placeholders for new media belong to today, so add that day if it's missing. The newest day may even be tomorrow,
  // if the camera is in a time zone further east.
  const needsToday = expectedNew > 0 && (!first || Temporal.PlainDate.compare(first.date, today) < 0)
  const days = needsToday ? [{ date: today, items: [] }, ...sections] : sections
  return days.map((day, index) => ({ ...day, placeholderCount: index === 0 ? expectedNew : 0 }))
}

/**
 * Returns which of a day's tiles are between two vertical positions. The result is the index of the first tile, and
 * the index after the last one.
 */
export function getTileIndexRangeToRender(
  day: GalleryDayLayout,
  layout: GalleryGridLayout,
  fromPx: number,
  toPx: number,
): readonly [number, number] {
  const firstRowPx = day.topPx + layout.headerPx
  const from = Math.max(0, Math.floor((fromPx - firstRowPx) / layout.rowPx)) * day.columns
  const to = Math.max(0, Math.ceil((toPx - firstRowPx) / layout.rowPx)) * day.columns
  const count = day.placeholderCount + day.items.length
  return from < Math.min(to, count) ? [from, Math.min(to, count)] : [0, 0]
}

/** The first item of the row at this position, and the top of the row. */
export function findGalleryItemAtScrollPosition(
  layout: GalleryGridLayout,
  heightPx: number,
): { item: GalleryItemModel; rowTopPx: number } | undefined {
  const day = layout.days.find(each => each.topPx + each.heightPx > heightPx)
  if (!day) return undefined
  const row = Math.max(0, Math.floor((heightPx - day.topPx - layout.headerPx) / layout.rowPx))
  const item = day.items[Math.max(0, row * day.columns - day.placeholderCount)]
  return item && { item, rowTopPx: rowTopOf(day, layout, row) }
}

export function getGalleryItemTopPx(layout: GalleryGridLayout, guid: string): number | undefined {
  for (const day of layout.days) {
    const at = day.items.findIndex(item => item.imageGuid === guid)
    if (at >= 0) return rowTopOf(day, layout, Math.floor((at + day.placeholderCount) / day.columns))
  }
  return undefined
}

const rowTopOf = (day: GalleryDayLayout, layout: GalleryGridLayout, row: number) =>
  day.topPx + layout.headerPx + row * layout.rowPx

/** A part of the grid, from one vertical position to another. It always has the full width. */
export interface VerticalRange {
  readonly fromPx: number
  readonly toPx: number
}

/**
 * Returns the part of the grid to render next. With each call, the rendered part grows by at most `maxStepPx` until
 * it covers the `wanted` part, so that no step takes long. Visible rows come first. If the user has jumped to another
 * part of the grid, rendering starts again at the top of the screen.
 */
export function getNextGridRangeToRender(
  drawn: VerticalRange,
  visible: VerticalRange,
  wanted: VerticalRange,
  maxStepPx: number,
): VerticalRange {
  const fromPx = Math.max(drawn.fromPx, wanted.fromPx)
  const toPx = Math.min(drawn.toPx, wanted.toPx)
  if (fromPx >= toPx) return { fromPx: visible.fromPx, toPx: Math.min(visible.fromPx + maxStepPx, wanted.toPx) }
  const nextToPx = Math.min(toPx + maxStepPx, toPx < visible.toPx ? visible.toPx : wanted.toPx)
  if (nextToPx > toPx && toPx < visible.toPx) return { fromPx, toPx: nextToPx }
  const nextFromPx = Math.max(fromPx - maxStepPx, fromPx > visible.fromPx ? visible.fromPx : wanted.fromPx)
  if (nextFromPx < fromPx && fromPx > visible.fromPx) return { fromPx: nextFromPx, toPx }
  return nextToPx > toPx ? { fromPx, toPx: nextToPx } : { fromPx: nextFromPx, toPx }
}
