import type { DecodeTimes } from './decode_page/decode'
import { type BenchSetup, openPhone } from './phone'
import { median, ms, print, printHeading } from './report'

const rounds = 7

/**
 * Measures how long the app takes to parse its data at the start. Uses a new page for each round, because browsers
 * optimize code that runs repeatedly. At a real start, it isn't optimized yet.
 */
export async function benchDecode(setup: BenchSetup): Promise<void> {
  const times: DecodeTimes[] = []
  for (let round = 0; round < rounds; round++) {
    const { page } = await openPhone(setup)
    await page.goto(setup.decodePage.url)
    times.push(await page.evaluate(() => (globalThis as unknown as { measure: () => DecodeTimes }).measure()))
    await page.context().close()
  }
  printHeading('Sixty devices')
  print('parsed from server responses', ms(median(times.map(({ fromCloudMs }) => fromCloudMs))))
  print('parsed from the phone’s storage', ms(median(times.map(({ fromStoreMs }) => fromStoreMs))))
}
