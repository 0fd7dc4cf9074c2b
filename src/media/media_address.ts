import { AppConfig } from '../kernel/app_config'

/** A signature in the query changes from one list to the next; the picture behind it is the same. */
export function cacheKey(url: string): string {
  const at = url.indexOf('?')
  return at < 0 ? url : url.slice(0, at)
}

/** Storage hosts answer signed addresses that have run out with any of these. */
export const isExpiredStatus = (status: number | undefined): boolean =>
  status === 400 || status === 401 || status === 403

/** Only this host may see the media token. An address that merely begins like it belongs to someone else. */
export function isMediaHost(url: string): boolean {
  return URL.canParse(url) && new URL(url).origin === new URL(AppConfig.mediaHost).origin
}
