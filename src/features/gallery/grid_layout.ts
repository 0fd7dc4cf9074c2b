import type { DateSection } from '../../models/gallery/date_sections'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import type { GalleryViewMode } from './tile_sizes'

/** On a phone that is held upright. */
const columnsOf: Readonly<Record<GalleryViewMode, number>> = { small: 3, medium: 2, large: 1 }
const phonePx = 400

/** How many pictures lie side by side. Wide windows get more of them, not larger ones. */
export const columnsFor = (mode: GalleryViewMode, widthPx: number): number =>
  columnsOf[mode] * Math.max(1, Math.round(widthPx / phonePx))

export const gapPx = 8
const dayHeadingPx = 40
const aspectRatio = 16 / 9

/** One day's place in the grid. Free places are kept at its start for media that are on their way. */
export interface DayPlace extends DateSection {
  readonly freePlaces: number
  /** Where it begins, and how many it has for itself: days with few pictures share a row. */
  readonly column: number
  readonly columns: number
  readonly isBeside: boolean
  readonly topPx: number
  readonly heightPx: number
}

/** What the name of a day takes at 100 % text. */
export const dayNamePx = 90

/**
 * Where everything lies. All rows are equally high, so a day's place follows from the number of its pictures, and no
 * list of rows is needed however long the gallery gets. Days that fit into a row together share it.
 */
export interface GridLayout {
  readonly columns: number
  readonly tileWidthPx: number
  readonly tilePx: number
  readonly rowPx: number
  /** Of each day's heading; 0 when the days aren't kept apart. */
  readonly headerPx: number
  readonly heightPx: number
  readonly days: readonly DayPlace[]
}

interface Content {
  readonly sections: readonly DateSection[]
  readonly expectedNew: number
}

export function layOutGrid(
  { sections, expectedNew }: Content,
  mode: GalleryViewMode,
  widthPx: number,
  isByDay = true,
  nameWidthPx = dayNamePx,
): GridLayout {
  const headerPx = isByDay ? dayHeadingPx : 0
  const columns = columnsFor(mode, widthPx)
  const tileWidthPx = (widthPx - gapPx * (columns - 1)) / columns
  const tilePx = Math.round(tileWidthPx / aspectRatio)
  const rowPx = tilePx + gapPx
  const all = isByDay ? withFreePlaces(sections, expectedNew) : undivided(sections, expectedNew)
  // With large text a day's name may need more than one picture's width.
  const mayShare = tileWidthPx >= nameWidthPx
  let bottomPx = 0
  /** Places in the last row. */
  let taken = columns
  const placed = all.map(day => {
    const places = day.items.length + day.freePlaces
    const heightPx = headerPx + Math.ceil(places / columns) * rowPx
    const column = mayShare && taken + places <= columns ? taken : 0
    const topPx = column > 0 ? bottomPx - heightPx : bottomPx
    bottomPx = topPx + heightPx
    taken = column + places
    return { ...day, column, topPx, heightPx }
  })
  const days = placed.map((day, at): DayPlace => {
    const end = placed[at + 1]?.column || columns
    return { ...day, columns: end - day.column, isBeside: end - day.column < columns }
  })
  return { columns, tileWidthPx, tilePx, rowPx, headerPx, heightPx: bottomPx, days }
}

const undivided = (sections: readonly DateSection[], expectedNew: number) => [
  { date: Temporal.Now.plainDateISO(), items: sections.flatMap(({ items }) => items), freePlaces: expectedNew },
]

function withFreePlaces(sections: readonly DateSection[], expectedNew: number) {
  const [first] = sections
  const today = Temporal.Now.plainDateISO()
  // A camera further east may be a day ahead of the phone.
  const hasOwnDay = expectedNew > 0 && (!first || Temporal.PlainDate.compare(first.date, today) < 0)
  const days = hasOwnDay ? [{ date: today, items: [] }, ...sections] : sections
  return days.map((day, index) => ({ ...day, freePlaces: index === 0 ? expectedNew : 0 }))
}

/** Which of a day's places have a row between two heights of the grid: the first, and the one after the last. */
export function placesWithin(
  day: DayPlace,
  layout: GridLayout,
  fromPx: number,
  toPx: number,
): readonly [number, number] {
  const firstRowPx = day.topPx + layout.headerPx
  const from = Math.max(0, Math.floor((fromPx - firstRowPx) / layout.rowPx)) * day.columns
  const to = Math.max(0, Math.ceil((toPx - firstRowPx) / layout.rowPx)) * day.columns
  const count = day.freePlaces + day.items.length
  return from < Math.min(to, count) ? [from, Math.min(to, count)] : [0, 0]
}

/** The first item of the row at this height, and the height of that row. */
export function itemAtHeight(
  layout: GridLayout,
  heightPx: number,
): { item: GalleryItemModel; rowTopPx: number } | undefined {
  const day = layout.days.find(each => each.topPx + each.heightPx > heightPx)
  if (!day) return undefined
  const row = Math.max(0, Math.floor((heightPx - day.topPx - layout.headerPx) / layout.rowPx))
  const item = day.items[Math.max(0, row * day.columns - day.freePlaces)]
  return item && { item, rowTopPx: rowTopOf(day, layout, row) }
}

export function rowTopOfItem(layout: GridLayout, guid: string): number | undefined {
  for (const day of layout.days) {
    const at = day.items.findIndex(item => item.imageGuid === guid)
    if (at >= 0) return rowTopOf(day, layout, Math.floor((at + day.freePlaces) / day.columns))
  }
  return undefined
}

const rowTopOf = (day: DayPlace, layout: GridLayout, row: number) => day.topPx + layout.headerPx + row * layout.rowPx

/** A stretch of the grid, from one height to another. */
export interface Stretch {
  readonly fromPx: number
  readonly toPx: number
}

/**
 * What to draw next, so that no step takes long: from what is drawn towards what is wanted, a few rows at a time. What
 * the user sees comes first. After a leap it begins anew at the top of the screen.
 */
export function growTowards(drawn: Stretch, seen: Stretch, wanted: Stretch, mostPx: number): Stretch {
  const fromPx = Math.max(drawn.fromPx, wanted.fromPx)
  const toPx = Math.min(drawn.toPx, wanted.toPx)
  if (fromPx >= toPx) return { fromPx: seen.fromPx, toPx: Math.min(seen.fromPx + mostPx, wanted.toPx) }
  const below = Math.min(toPx + mostPx, toPx < seen.toPx ? seen.toPx : wanted.toPx)
  if (below > toPx && toPx < seen.toPx) return { fromPx, toPx: below }
  const above = Math.max(fromPx - mostPx, fromPx > seen.fromPx ? seen.fromPx : wanted.fromPx)
  if (above < fromPx && fromPx > seen.fromPx) return { fromPx: above, toPx }
  return below > toPx ? { fromPx, toPx: below } : { fromPx: above, toPx }
}
