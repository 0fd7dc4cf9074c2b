type ThrottleDecision = 'send' | 'sendThrottledMarker' | 'drop'

interface ThrottleEntry {
  readonly firstSeen: number
  lastSeen: number
  isMarkerSent: boolean
}

const windowMs = 30 * 60_000
const cleanUpEveryMs = 60 * 60_000
const maxEntries = 500

/**
 * Throttles identical error reports, so that one error can't flood the service. Sends the first report, sends the
 * second marked as throttled, and drops all others for half an hour.
 */
export class EventThrottleService {
  readonly #entries = new Map<string, ThrottleEntry>()
  #lastCleanUp: number

  constructor(private readonly now: () => number = Date.now) {
    this.#lastCleanUp = now()
  }

  decide(fingerprint: string): ThrottleDecision {
    const now = this.now()
    const entry = this.#entries.get(fingerprint)
    if (entry && now - entry.firstSeen < windowMs) {
      entry.lastSeen = now
      if (entry.isMarkerSent) return 'drop'
      entry.isMarkerSent = true
      return 'sendThrottledMarker'
    }
    this.#makeRoom(now)
    this.#entries.set(fingerprint, { firstSeen: now, lastSeen: now, isMarkerSent: false })
    return 'send'
  }

  #makeRoom(now: number): void {
    if (now - this.#lastCleanUp >= cleanUpEveryMs) {
      for (const [key, entry] of this.#entries) if (now - entry.firstSeen >= windowMs) this.#entries.delete(key)
      this.#lastCleanUp = now
    }
    if (this.#entries.size < maxEntries) return
    const [oldest] = [...this.#entries].reduce((a, b) => (b[1].lastSeen < a[1].lastSeen ? b : a))
    this.#entries.delete(oldest)
  }
}
