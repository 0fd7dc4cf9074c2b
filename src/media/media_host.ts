import { AppConfig } from '../kernel/app_config'

/** Removes the query, which contains a signature that differs in each response. */
export function cacheKey(url: string): string {
  const at = url.indexOf('?')
  return at < 0 ? url : url.slice(0, at)
}

/**
 * Whether the status may mean that a signed URL has expired. Storage hosts differ in the status that they use for this.
 */
export const isExpiredUrlStatusCode = (status: number | undefined): boolean =>
  status === 400 || status === 401 || status === 403

/**
 * Whether requests for this URL need the media token. Only the media host may get it, so the exact origin is compared. A
 * signed URL needs no token.
 */
export function needsMediaToken(url: string): boolean {
  if (!URL.canParse(url)) return false
  const { origin, search } = new URL(url)
  return origin === new URL(AppConfig.mediaHost).origin && !/signature=/i.test(search)
}
