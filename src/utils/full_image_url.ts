import { AppConfig } from '../kernel/app_config'

const isComplete = /^(http|assets\/|file:\/\/|\/)/

/**
 * Adds the media host to a URL that the server has shortened to its path. Complete URLs stay as they are. `enabled` is
 * whether the server shortens URLs.
 */
export function toFullImageUrl(enabled: boolean | undefined, path: string): string {
  return enabled && !isComplete.test(path) ? `${AppConfig.mediaHost}/${path}` : path
}
