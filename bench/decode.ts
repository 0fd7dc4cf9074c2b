import type { DecodeTimes } from './decode_page/decode'
import { openPhone, type Stand } from './phone'
import { median, ms, print, printHeading } from './report'

const rounds = 7

/** A page of its own for each round: at a start nothing is warm. */
export async function benchDecode(stand: Stand): Promise<void> {
  const all: DecodeTimes[] = []
  for (let round = 0; round < rounds; round++) {
    const { page } = await openPhone(stand)
    await page.goto(stand.decodePage.url)
    all.push(await page.evaluate(() => (globalThis as unknown as { measure: () => DecodeTimes }).measure()))
    await page.context().close()
  }
  printHeading('Sixty devices')
  print('made from the cloud’s answers', ms(median(all.map(({ fromCloudMs }) => fromCloudMs))))
  print('made from what the phone keeps', ms(median(all.map(({ fromStoreMs }) => fromStoreMs))))
}
