import { AppConfig } from '../kernel/app_config'

const isComplete = /^(http|assets\/|file:\/\/|\/)/

/** Adds the media host to a shortened URL. The server sends these while `enabled`. */
export function toFullImageUrl(enabled: boolean | undefined, path: string): string {
  return enabled && !isComplete.test(path) ? `${AppConfig.mediaHost}/${path}` : path
}
