import { type BenchSetup, openPhone } from './phone'
import { kib, median, ms, print, printHeading } from './report'

interface Visit {
  /** Time until the app has replaced the launch screen. */
  readonly paintedMs: number
  /** Time from the start of loading until the first button can be tapped. */
  readonly usableMs: number
  readonly scriptBytes: number
}

export async function benchFirstVisit(setup: BenchSetup): Promise<void> {
  const good = await measureVisits(setup, 'good', 5)
  const slow = await measureVisits(setup, 'slow', 3)
  const mediansOf = (read: (visit: Visit) => number) => [good, slow].map(all => median(all.map(read)))
  printHeading('First visit', 'good network', 'slow network')
  print('first paint after the launch screen', ...mediansOf(visit => visit.paintedMs).map(ms))
  print('first page is usable', ...mediansOf(visit => visit.usableMs).map(ms))
  print('JavaScript until then (brotli)', ...mediansOf(visit => visit.scriptBytes).map(kib))
}

async function measureVisits(setup: BenchSetup, quality: 'good' | 'slow', rounds: number): Promise<Visit[]> {
  const all: Visit[] = []
  for (let round = 0; round < rounds; round++) {
    const phone = await openPhone(setup)
    await phone.setNetwork(quality)
    await phone.page.addInitScript(watchStart)
    setup.app.takeScriptBytes()
    await phone.page.goto(setup.app.url, { waitUntil: 'commit' })
    const result = await phone.page.waitForFunction(
      () => (globalThis as { usable?: Omit<Visit, 'scriptBytes'> }).usable,
    )
    all.push({ ...(await result.jsonValue()), scriptBytes: setup.app.takeScriptBytes() } as Visit)
    await phone.page.context().close()
  }
  return all
}

/** Runs in the page. Checks in every frame whether the app has replaced the launch screen. */
function watchStart(): void {
  let paintedMs = 0
  const checkFrame = () => {
    const isCovered = document.getElementById('launch') !== null
    const isDrawn = !isCovered && document.getElementById('app')?.firstElementChild
    if (isDrawn && paintedMs === 0) requestAnimationFrame(() => (paintedMs ||= performance.now()))
    const button = document.querySelector('[data-testid="login-button"]')
    const { x = 0, y = 0 } = button?.getBoundingClientRect() ?? {}
    if (paintedMs === 0 || !button?.contains(document.elementFromPoint(x + 20, y + 20))) {
      requestAnimationFrame(checkFrame)
      return
    }
    // The app is usable when the browser is idle, because it then responds to taps immediately.
    requestIdleCallback(() => Object.assign(globalThis, { usable: { paintedMs, usableMs: performance.now() } }))
  }
  requestAnimationFrame(checkFrame)
}
