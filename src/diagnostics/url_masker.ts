import { appBuildTimeSettings } from '../kernel/build_time_settings'
import { describeUriForLog, getFieldMaskingMode, maskKeepingLastFour } from './log_masker'

const hidden = '**Hidden**'

const deviceIdentifier = /^(?:\d+_\d+|\d{12,})$/
const uuid = /^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i
const personalSegment = [/@/, /%40/i, uuid, /^\d+$/, /^[0-9a-f]{32,}$/i, /\d{6,}/]

/** Masks identifiers, accounts and signatures in a URL, for logs and error reports. */
export function maskUriForLog(address: URL | string): string {
  if (!URL.canParse(String(address))) return hidden
  const url = new URL(address)
  const query = url.search ? `?${url.search.slice(1).split('&').map(maskQueryPart).join('&')}` : ''
  const path = isSignedStorage(url) ? `/${hidden}` : url.pathname.split('/').map(maskSegment).join('/')
  return `${url.protocol}//${url.host}${path}${query}`
}

/** Masks and shortens a URL for error reports. Masks first: a shortened device number wouldn't be recognized. */
export function maskUriForErrorReport(address: string): string {
  return describeUriForLog(maskUriForLog(address))
}

/** Whether the URL belongs to the storage host where even file names contain personal data. */
const isSignedStorage = ({ hostname }: URL): boolean =>
  hostname === appBuildTimeSettings.signedStorageHost || hostname.endsWith(`.${appBuildTimeSettings.signedStorageHost}`)

function maskSegment(segment: string): string {
  if (deviceIdentifier.test(segment)) return maskKeepingLastFour(segment)
  return segment.length >= 4 && personalSegment.some(pattern => pattern.test(segment)) ? hidden : segment
}

function maskQueryPart(part: string): string {
  const at = part.indexOf('=')
  if (at < 0) return part
  const rawKey = part.slice(0, at)
  const key = decode(rawKey)?.replace(/\[\d*\]$/, '')
  const masking = key === undefined ? 'hidden' : getFieldMaskingMode(key)
  const value = part.slice(at + 1)
  if (masking === 'lastFour') return `${rawKey}=${maskKeepingLastFour(decode(value) ?? value)}`
  return masking === 'hidden' ? `${rawKey}=${hidden}` : part
}

function decode(text: string): string | undefined {
  try {
    return decodeURIComponent(text.replaceAll('+', ' '))
  } catch {
    return undefined
  }
}
