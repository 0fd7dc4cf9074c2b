import { OverlayFactory } from './overlay_factory'

export const firstSatelliteMonth = { year: 2017, month: 2 }

/** The land as it looked in one month, from above. */
export class MonthlySatelliteOverlayFactory extends OverlayFactory {
  /** Throws for months from before the service, and for those to come. */
  setMonth(month: Pick<Temporal.PlainYearMonth, 'year' | 'month'>): void {
    const { url } = this.feature
    if (!url) return
    const chosen = Temporal.PlainYearMonth.from(month)
    const latest = Temporal.Now.plainDateISO().toPlainYearMonth()
    const isKnown =
      Temporal.PlainYearMonth.compare(chosen, firstSatelliteMonth) >= 0 &&
      Temporal.PlainYearMonth.compare(chosen, latest) <= 0
    if (!isKnown) throw new RangeError(`The satellite months go from ${firstSatelliteMonth.year}-02 to ${latest}`)
    const text = chosen.toString().replace('-', '_')
    this.showTiles(`planet_0_${text}`, url.replace('$yyyy_$mm', text))
  }
}
