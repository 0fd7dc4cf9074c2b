/** What goes wrong on purpose: an answer, a delay, a cut line; for so many requests, or until it is reset. */
export interface Fault {
  /** Part of "METHOD /path"; an empty text means every request. */
  readonly match: string
  readonly status?: number
  readonly code?: string
  readonly delayMs?: number
  /**
   * `hang` takes the request and never answers, `wait` does so when the faults are mended, `page` is a guest network that
   * answers everything with its own. The others do the work: `lost` cuts the line in the middle of the answer, `silent`
   * never gives one, and `twice` works as if the browser had sent the request again by itself.
   */
  readonly line?: 'cut' | 'hang' | 'wait' | 'page' | 'lost' | 'silent' | 'twice'
  readonly times?: number
}

/** The faults that are switched on, and a list of what was asked, for tests and for trying by hand. */
export class Faults {
  #active: { fault: Fault; left: number }[] = []
  #waiting: (() => void)[] = []
  readonly asked: string[] = []

  add(fault: Fault): void {
    this.#active.push({ fault, left: fault.times ?? Number.POSITIVE_INFINITY })
  }

  mend(): void {
    this.#active = []
    for (const goOn of this.#waiting.splice(0)) goOn()
  }

  untilMended(): Promise<void> {
    return new Promise(resolve => this.#waiting.push(resolve))
  }

  /** Notes the request and gives the fault that it meets. */
  meet(method: string, path: string): Fault | undefined {
    const about = `${method} ${path}`
    this.asked.push(about)
    const met = this.#active.find(({ fault, left }) => left > 0 && about.includes(fault.match))
    if (met) met.left--
    return met?.fault
  }

  reset(): void {
    this.mend()
    this.asked.length = 0
  }
}
