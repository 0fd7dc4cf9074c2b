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

/** Whether the URL belongs to the media host, the only one that may get the media token. Compares the exact origin. */
export function isMediaHostUrl(url: string): boolean {
  return URL.canParse(url) && new URL(url).origin === new URL(AppConfig.mediaHost).origin
}
