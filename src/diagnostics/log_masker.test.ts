/*
 * Feeds invented secrets and personal data to the maskers and compares the whole result, so the
 * cases fix what must stay readable as well as what must disappear. Log lines pass through a
 * sequence of patterns, JSON fields and URL parameters are judged mainly by name, and URL path
 * segments by their form. Device numbers keep their last four digits in the result.
 */
import { expect, it } from 'vitest'
import { describeUriForLog, maskJson, maskLabelledValues, maskPii } from './log_masker'
import { maskUriForErrorReport, maskUriForLog } from './url_masker'

it('masks the value after a label', () => {
  expect(maskLabelledValues('Login ok. Email: jo@x.com, roles: a')).toBe('Login ok. Email: **Hidden**, roles: a')
  expect(maskLabelledValues('{"email":"jo@x.com","id":7}')).toBe('{"email":"**Hidden**","id":7}')
  expect(maskLabelledValues('{"named_user_id":"eu_1"}, namedUser: eu_1')).toBe(
    '{"named_user_id":"**Hidden**"}, namedUser: **Hidden**',
  )
  // Only spaces and tabs may stand between a label and its value, so a label at the end of a line
  // doesn't hide the start of the next one.
  expect(maskLabelledValues('No email\nNext line\npassword:\nNext line')).toBe(
    'No email\nNext line\npassword:\nNext line',
  )
})

// A quoted secret is replaced together with its quotation marks, and an escaped quotation mark
// doesn't end it. Fifteen digits count as a device number, but the 13 digits of a timestamp don't.
// "password" without a colon or equals sign is ordinary text.
it.each([
  ['Authorization: Bearer S3cret/value', 'Authorization: **Hidden**'],
  ['{"newPassword":"S3cret, \\"value","id":7}', '{"newPassword":**Hidden**,"id":7}'],
  ['grant=x&client_secret=S3cret&scope=a', 'grant=x&client_secret=**Hidden**&scope=a'],
  ['https://a.test/?X-Amz-Signature=S3cret', 'https://a.test/?X-Amz-Signature=**Hidden**'],
  ['refused eyJhbGciOi.eyJzdWIi.c2ln today', 'refused **Hidden** today'],
  [
    '{"usersToShareAccessRights":["jo@x.com","ann.lee@x.com"]}',
    '{"usersToShareAccessRights":["**Hidden**","**Hidden**"]}',
  ],
  ['cameraId:100_860123456789012, state:ok', 'cameraId:**Hidden**9012, state:ok'],
  ['lost 860123456789012 after 1767283200000 ms', 'lost **Hidden**9012 after 1767283200000 ms'],
  ['PUT https://a.test/feed?deviceId=31&duration=4', 'PUT https://a.test/feed?deviceId=**Hidden**&duration=4'],
  ['The password is wrong', 'The password is wrong'],
  ['POST https://a.test/api/refresh-token: 401', 'POST https://a.test/api/refresh-token: 401'],
])('masks only secrets and personal data in the line %s', (line, expected) =>
  expect(maskLabelledValues(line)).toBe(expected),
)

it('masks personal data and secrets in JSON, and keeps the rest readable', () => {
  const body = {
    user: { email: 'x', name: 'n', mobilePhone: '+1' },
    cardInfo: { name: 'Visa', brand: 'b' },
    imei: '860123456789012',
    physicalDeviceIdentifiers: ['100_860123456789012', '123'],
    credentials: { accessKey: 'a', secretKey: 'b', confirmPassword: 'c' },
    tool: { shape: 'LINESTRING (-89.6 46.1, -89.7 46.1)' },
    events: [{ named_user_id: 'eu_123' }, { namedUser: 'eu_123' }],
    ids: [7],
    note: 'the password is x',
    link: 'https://bucket.s3.amazonaws.com/a.jpg?X-Amz-Signature=1',
  }
  // `name` is hidden only inside `cardInfo`. The identifier '123' has fewer than six characters,
  // so showing its last four would reveal it all. The word "password" hides the whole note, while
  // the signed link loses just its query.
  expect(maskJson(body)).toEqual({
    user: { email: '**Hidden**', name: 'n', mobilePhone: '**Hidden**' },
    cardInfo: { name: '**Hidden**', brand: 'b' },
    imei: '**Hidden**9012',
    physicalDeviceIdentifiers: ['**Hidden**9012', '**Hidden**'],
    credentials: { accessKey: '**Hidden**', secretKey: '**Hidden**', confirmPassword: '**Hidden**' },
    tool: { shape: '**Hidden**' },
    events: [{ named_user_id: '**Hidden**' }, { namedUser: '**Hidden**' }],
    ids: [7],
    note: '**Hidden**',
    link: 'https://bucket.s3.amazonaws.com/a.jpg...',
  })
})

it.each([
  ['jo@x.com pays with 4111111111111111', '[EMAIL_HIDDEN] pays with [CARD_HIDDEN]'],
  ['token=abcd1234', '[REDACTED]'],
  [null, 'null'],
])('masks personal data in the text %s', (text, expected) => expect(maskPii(text)).toBe(expected))

// The index `[0]` is removed only to look up the parameter's name; the output keeps the encoded
// original. The segment 5501 is all digits and hidden completely, since it is too short for a
// device number.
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
  ['/predict?latitude=46.1&longitude=-89.6&days=3', '/predict?latitude=**Hidden**&longitude=**Hidden**&days=3'],
  [
    '/price?CameraSubscription.PhysicalDeviceIdentifier=12345678901',
    '/price?CameraSubscription.PhysicalDeviceIdentifier=**Hidden**8901',
  ],
  ['/a?client_secret=b&c=d', '/a?client_secret=**Hidden**&c=d'],
])('masks personal data in the URL %s', (path, expected) => {
  expect(maskUriForLog(`https://cloud.test${path}`)).toBe(`https://cloud.test${expected}`)
})

it('masks the whole path of URLs of the signed storage host', () => {
  const signed = 'https://bucket.s3.amazonaws.com/creek/buck.jpg?X-Amz-Signature=1'
  expect(maskUriForLog(signed)).toBe('https://bucket.s3.amazonaws.com/**Hidden**?X-Amz-Signature=**Hidden**')
  expect(maskUriForLog('https://notamazonaws.com/a')).toBe('https://notamazonaws.com/a')
})

// The limit of 30 characters includes the leading slash, so 29 of the 40 letters remain. A path
// that was cut gets no second mark for its query.
it.each([
  ['https://media.test/a.jpg', 'https://media.test/a.jpg'],
  ['https://media.test/a.jpg?Signature=1', 'https://media.test/a.jpg?...'],
  [`https://media.test/${'x'.repeat(40)}?Signature=1`, `https://media.test/${'x'.repeat(29)}...`],
  ['', 'null'],
  ['not an address', 'not an address'],
])('shortens the URL %s', (address, expected) => expect(describeUriForLog(address)).toBe(expected))

// If the URL were shortened first, the segment would be "860123456789012...", which no longer
// matches as a device number, and its last four digits would be lost too.
it('masks a device ID before it shortens a URL for an error report', () => {
  const reported = maskUriForErrorReport('https://cloud.test/api/v1/feeder/860123456789012/program?page=1')
  expect(reported).toBe('https://cloud.test/api/v1/feeder/**Hidden**9012/...')
})
