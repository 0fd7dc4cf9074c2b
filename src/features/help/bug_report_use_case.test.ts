import { expect, it } from 'vitest'
import { packed } from './bug_report_use_case'

it('packs a log only when it is large', async () => {
  const log = (bytes: number) => new File([new Uint8Array(bytes)], 'log.txt', { type: 'text/plain' })
  expect(await packed(log(1_048_576))).toMatchObject({ name: 'log.txt', type: 'text/plain' })
  const { name, type, size } = await packed(log(1_048_577))
  expect({ name, type }).toEqual({ name: 'log.txt.gz', type: 'application/gzip' })
  expect(size).toBeLessThan(10_000)
})
