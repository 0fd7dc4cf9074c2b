import { appBuildTimeSettings } from '../kernel/build_time_settings'

const hidden = '**Hidden**'

const labelledKeys = [
  'email address',
  'device imei',
  'camera imei',
  'first name',
  'last name',
  'email',
  'token',
  'userid',
  'nameduser',
  'named_user_id',
  'deviceid',
]

/** Endings of names that contain secrets: "newPassword", "refresh_token", "X-Amz-Signature". */
const secretNames = 'password|secret|token|signature|credential|authorization|cookie|(?:api|access|secret)[-_]?key'
const secretName = new RegExp(`(?:${secretNames})$`, 'i')

/** Names of JSON fields and URL parameters with personal values, in lower case. */
const sensitiveKeys = new Set([
  ...[
    'userid',
    'nameduser',
    'named_user_id',
    'deviceid',
    'owneruser',
    'owneruseremail',
    'sharedwith',
    'channelid',
    'subscriptionid',
  ],
  ...['email', 'email address', 'user_email', 'firstname', 'first_name', 'lastname', 'second_name'],
  ...['phonenumber', 'mobilephone', 'address', 'company', 'zip', 'city', 'country'],
  ...['maskedcards', 'cardid', 'paymentcardid', 'transition', 'maps', 'thirdparties'],
  ...['iccid', 'awsaccesskeyid', 'x-amz-algorithm', 'x-amz-date', 'x-amz-expires', 'x-amz-signedheaders'],
  // Locations, and searches on the map.
  ...['latitude', 'longitude', 'lat', 'lon', 'latlonnorm', 'coordinates', 'shape', 'wkt', 'q', 'proximity'],
])

/** Keys that are only sensitive inside a certain object, such as `name` inside `cardinfo`. */
const nestedSensitiveKeys: Readonly<Record<string, ReadonlySet<string>>> = {
  cardinfo: new Set(['type', 'isdefault', 'maskednumber', 'expyear', 'expmonth', 'isnearlyexpired', 'name']),
  billingaddressinfo: new Set(['state', 'company', 'zip']),
}

/**
 * Keys whose values are IDs of devices. The log contains only the last four characters of these IDs, which is enough
 * to distinguish the devices.
 */
const deviceKeys = new Set([
  'imei',
  'physicaldeviceidentifier',
  'physicaldeviceidentifiers',
  'physicaldeviceid',
  'originaldeviceidentifier',
])

/**
 * Matches the part of a key before its sensitive word, such as "access_" in "access_token". The text after such a key
 * is masked. URL paths such as "/refresh-token" don't match, because the response status that follows must stay
 * readable.
 */
const nameStart = '(?:^|[^\\w/-])[\\w-]*'
/**
 * Matches a label, such as "email", and the value that follows on the same line. Quotation marks and further
 * URL parameters aren't part of the value.
 */
const labelledValue = new RegExp(
  `(${nameStart}(?:${labelledKeys.join('|')})\\b["']?[ \\t]*[:=]?[ \\t]*["']?)([^\\s,"'&]*\\w[^\\s,"'&]*)`,
  'gi',
)
const secretValue = new RegExp(
  `(${nameStart}(?:${secretNames})["']?[ \\t]*[:=][ \\t]*)("(?:[^"\\\\]|\\\\.)*"|(?:(?:bearer|basic) +)?[^",;&\\s}]+)`,
  'gi',
)
const emailAddress = /\b[A-Za-z0-9._%+-]{1,64}@[A-Za-z0-9.-]+\.[A-Za-z]{2,}\b/g
const lineRules: readonly (readonly [RegExp, string])[] = [
  [secretValue, `$1${hidden}`],
  [/(\bbearer\s+)[\w.~+/=-]{8,}/gi, `$1${hidden}`],
  // Access tokens (JWT) are also recognized by their format.
  [/\beyJ[\w-]+\.[\w-]+\.[\w-]*/g, hidden],
  [labelledValue, `$1${hidden}`],
  [emailAddress, hidden],
  // Keeps the last four digits of an IMEI, which is also part of a device's ID.
  [/(^|[^\w.])(?:\d+_)?\d{11}(\d{4})\b/g, `$1${hidden}$2`],
]
const sensitiveWord = /\b(secret|password)\b/i
const piiRules: readonly (readonly [RegExp, string])[] = [
  [emailAddress, '[EMAIL_HIDDEN]'],
  [/\b(imei|token|jwt|auth|password|key|bearer)[:= ]+[A-Za-z0-9._%+-]{4,}/gi, '[REDACTED]'],
  [/\b\d{12,19}\b/g, '[CARD_HIDDEN]'],
]

/** Masks a line of the log: secrets, email addresses, device numbers, and values after a label such as "Email:". */
export function maskLabelledValues(text: string): string {
  return replaceAll(lineRules, text)
}

/** How to mask a value with this name in a body or URL. For "Device.Imei", the last part of the name counts. */
export function getFieldMaskingMode(name: string): 'hidden' | 'lastFour' | undefined {
  const key = name.toLowerCase().replace(/^.*\./, '')
  if (deviceKeys.has(key)) return 'lastFour'
  return sensitiveKeys.has(key) || secretName.test(key) ? 'hidden' : undefined
}

/** Masks personal data in text that doesn't come from the app's own code. */
export function maskPii(value: unknown): string {
  return replaceAll(piiRules, String(value))
}

function replaceAll(rules: typeof lineRules, text: string): string {
  return rules.reduce((masked, [pattern, replacement]) => masked.replace(pattern, replacement), text)
}

/** Masks the body of a request or response, and keeps its structure. */
export function maskJson(value: unknown, parentKey = ''): unknown {
  if (Array.isArray(value)) return value.map(item => maskJson(item, parentKey))
  if (typeof value === 'string') return maskText(value)
  if (typeof value !== 'object' || value === null) return value
  const nested = nestedSensitiveKeys[parentKey.toLowerCase()]
  return Object.fromEntries(
    Object.entries(value).map(([key, item]) => {
      const masking = getFieldMaskingMode(key)
      if (masking === 'lastFour') return [key, maskDevice(item)]
      return [key, masking === 'hidden' || nested?.has(key.toLowerCase()) ? hidden : maskJson(item, key)]
    }),
  )
}

export function maskKeepingLastFour(value: unknown): string {
  const text = String(value ?? '')
  return text.length < 6 ? hidden : hidden + text.slice(-4)
}

/** Shortens a URL for a log line. Leaves out the query, which may contain secrets. */
export function describeUriForLog(text: string | undefined, { pathLimit = 30, wholeBelow = 101 } = {}): string {
  if (!text) return 'null'
  if (!URL.canParse(text)) return text
  const url = new URL(text)
  url.hash = ''
  if (!url.search && url.href.length < wholeBelow) return url.href
  const isCut = url.pathname.length > pathLimit
  const path = isCut ? `${url.pathname.slice(0, pathLimit)}...` : url.pathname
  return `${url.protocol}//${url.host}${path}${url.search && !isCut ? '?...' : ''}`
}

function maskText(text: string): string {
  if (sensitiveWord.test(text)) return hidden
  if (text.toLowerCase().includes(appBuildTimeSettings.signedStorageHost) && URL.canParse(text)) {
    const { protocol, host, pathname } = new URL(text)
    return `${protocol}//${host}${pathname}...`
  }
  return text
}

function maskDevice(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(maskDevice)
  if (typeof value === 'object' && value !== null) return hidden
  return maskKeepingLastFour(value)
}
