import { openPhone, type Stand } from './phone'
import { kib, median, ms, print, printHeading } from './report'

interface Visit {
  /** When something of the app stood in place of the launch picture. */
  readonly paintedMs: number
  /** When a tap on the first button would have been answered. */
  readonly usableMs: number
  readonly scriptBytes: number
}

/** What someone waits for who opens the app for the first time. */
export async function benchFirstVisit(stand: Stand): Promise<void> {
  const good = await visits(stand, 'good', 5)
  const slow = await visits(stand, 'slow', 3)
  const both = (read: (visit: Visit) => number) => [good, slow].map(all => median(all.map(read)))
  printHeading('First visit', 'good line', 'slow line')
  print('first paint after the launch picture', ...both(visit => visit.paintedMs).map(ms))
  print('first page can be used', ...both(visit => visit.usableMs).map(ms))
  print('JavaScript until then (brotli)', ...both(visit => visit.scriptBytes).map(kib))
}

async function visits(stand: Stand, line: 'good' | 'slow', rounds: number): Promise<Visit[]> {
  const all: Visit[] = []
  for (let round = 0; round < rounds; round++) {
    const phone = await openPhone(stand)
    await phone.use(line)
    await phone.page.addInitScript(watchStart)
    stand.app.takeScriptBytes()
    await phone.page.goto(stand.app.url, { waitUntil: 'commit' })
    const seen = await phone.page.waitForFunction(() => (globalThis as { usable?: Omit<Visit, 'scriptBytes'> }).usable)
    all.push({ ...(await seen.jsonValue()), scriptBytes: stand.app.takeScriptBytes() } as Visit)
    await phone.page.context().close()
  }
  return all
}

/** Runs in the page and looks at each frame. */
function watchStart(): void {
  let paintedMs = 0
  const look = () => {
    const isCovered = document.getElementById('launch') !== null
    const isDrawn = !isCovered && document.getElementById('app')?.firstElementChild
    if (isDrawn && paintedMs === 0) requestAnimationFrame(() => (paintedMs ||= performance.now()))
    const button = document.querySelector('[data-testid="login-button"]')
    const { x = 0, y = 0 } = button?.getBoundingClientRect() ?? {}
    if (paintedMs === 0 || !button?.contains(document.elementFromPoint(x + 20, y + 20))) {
      requestAnimationFrame(look)
      return
    }
    // With nothing else to do the browser answers at once.
    requestIdleCallback(() => Object.assign(globalThis, { usable: { paintedMs, usableMs: performance.now() } }))
  }
  requestAnimationFrame(look)
}
