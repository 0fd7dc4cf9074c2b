import { TileOverlayFactory } from './tile_overlay_factory'

export const firstSatelliteImageMonth = { year: 2017, month: 2 }

/** Shows satellite images of one month. */
export class MonthlySatelliteOverlayFactory extends TileOverlayFactory {
  /** Throws a `RangeError` for months before `firstSatelliteImageMonth` and in the future. */
  setMonth(month: Pick<Temporal.PlainYearMonth, 'year' | 'month'>): void {
    const { url } = this.feature
    if (!url) return
    const chosen = Temporal.PlainYearMonth.from(month)
    const latest = Temporal.Now.plainDateISO().toPlainYearMonth()
    const isAvailable =
      Temporal.PlainYearMonth.compare(chosen, firstSatelliteImageMonth) >= 0 &&
      Temporal.PlainYearMonth.compare(chosen, latest) <= 0
    if (!isAvailable)
      throw new RangeError(`Satellite months range from ${firstSatelliteImageMonth.year}-02 to ${latest}`)
    const text = chosen.toString().replace('-', '_')
    this.showTiles(`planet_0_${text}`, url.replace('$yyyy_$mm', text))
  }
}
