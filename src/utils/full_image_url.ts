import { AppConfig } from '../kernel/app_config'

const isComplete = /^(http|assets\/|file:\/\/|\/)/

/** The cloud shortens links to its media host while `enabled`; this gives the whole address back. */
export function toFullImageUrl(enabled: boolean | undefined, path: string): string {
  return enabled && !isComplete.test(path) ? `${AppConfig.mediaHost}/${path}` : path
}
