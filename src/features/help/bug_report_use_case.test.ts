import { expect, it } from 'vitest'
import { compressFileIfLarge, getPhoneModelAndOs } from './bug_report_use_case'

it('compresses a log only if it is large', async () => {
  const log = (bytes: number) => new File([new Uint8Array(bytes)], 'log.txt', { type: 'text/plain' })
  expect(await compressFileIfLarge(log(1_048_576))).toMatchObject({ name: 'log.txt', type: 'text/plain' })
  const { name, type, size } = await compressFileIfLarge(log(1_048_577))
  expect({ name, type }).toEqual({ name: 'log.txt.gz', type: 'application/gzip' })
  expect(size).toBeLessThan(10_000)
})

it.each([
  ['SM-G998B', '14', '(Linux; Android 10; K)', 'SM-G998B', 'Android 14'],
  ['', '', '(iPhone; CPU iPhone OS 17_4 like Mac OS X)', 'iPhone', 'iPhone; CPU iPhone OS 17_4 like Mac OS X'],
  ['', '', '(Android 14; Mobile; rv:130.0)', 'Android 14', 'Android 14; Mobile; rv:130.0'],
  ['', '6.5.0', '(X11; Linux x86_64)', 'X11', 'X11; Linux x86_64'],
])('describes the phone: "%s", "%s", %s', (model, osVersion, platform, device, system) => {
  expect(getPhoneModelAndOs({ model, osVersion }, `Mozilla/5.0 ${platform} Rest/1.0 (like others)`)).toEqual({
    device,
    system,
  })
})
