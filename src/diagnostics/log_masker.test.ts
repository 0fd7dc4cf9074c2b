import { expect, it } from 'vitest'
import { describeUriForLog, maskJson, maskLabelledValues, maskPii } from './log_masker'
import { maskUriForLog } from './url_masker'

it('hides what follows a label', () => {
  expect(maskLabelledValues('Login ok. Email: jo@x.com, roles: a')).toBe('Login ok. Email: **Hidden**, roles: a')
})

it('hides personal values and secrets in bodies, and keeps the rest readable', () => {
  const body = {
    user: { email: 'x', name: 'n', mobilePhone: '+1' },
    cardInfo: { name: 'Visa', brand: 'b' },
    imei: '860123456789012',
    physicalDeviceIdentifiers: ['100_860123456789012', '123'],
    credentials: { accessKey: 'a', secretKey: 'b' },
    ids: [7],
    note: 'the password is x',
    link: 'https://bucket.s3.amazonaws.com/a.jpg?X-Amz-Signature=1',
  }
  expect(maskJson(body)).toEqual({
    user: { email: '**Hidden**', name: 'n', mobilePhone: '**Hidden**' },
    cardInfo: { name: '**Hidden**', brand: 'b' },
    imei: '**Hidden**9012',
    physicalDeviceIdentifiers: ['**Hidden**9012', '**Hidden**'],
    credentials: { accessKey: '**Hidden**', secretKey: '**Hidden**' },
    ids: [7],
    note: '**Hidden**',
    link: 'https://bucket.s3.amazonaws.com/a.jpg...',
  })
})

it.each([
  ['jo@x.com pays with 4111111111111111', '[EMAIL_HIDDEN] pays with [CARD_HIDDEN]'],
  ['token=abcd1234', '[REDACTED]'],
  [null, 'null'],
])('masks %s from outside', (text, expected) => expect(maskPii(text)).toBe(expected))

it.each([
  [
    '/api/v1/feeder/860123456789012/program/5501?date=2024-05-01&physicalDeviceIdentifiers%5B0%5D=12345678901',
    '/api/v1/feeder/**Hidden**9012/program/**Hidden**?date=2024-05-01&physicalDeviceIdentifiers%5B0%5D=**Hidden**8901',
  ],
  [
    '/user/passwordconfirmation?email=jo%40x.com&password=secret',
    '/user/passwordconfirmation?email=**Hidden**&password=**Hidden**',
  ],
  ['/a/jo%40x.com/abc', '/a/**Hidden**/abc'],
])('masks the address %s', (path, expected) => {
  expect(maskUriForLog(`https://cloud.test${path}`)).toBe(`https://cloud.test${expected}`)
})

it.each([
  ['https://media.test/a.jpg', 'https://media.test/a.jpg'],
  ['https://media.test/a.jpg?Signature=1', 'https://media.test/a.jpg?...'],
  [`https://media.test/${'x'.repeat(40)}?Signature=1`, `https://media.test/${'x'.repeat(29)}...`],
  ['', 'null'],
  ['not an address', 'not an address'],
])('shortens %s', (address, expected) => expect(describeUriForLog(address)).toBe(expected))
