import { AppConfig } from '../kernel/app_config'

const isComplete = /^(http|assets\/|file:\/\/|\/)/

/** Adds the media host to a URL that the server has shortened to its path. Empty and complete URLs stay as they are. */
export const toFullImageUrl = (url: string): string =>
  url === '' || isComplete.test(url) ? url : `${AppConfig.mediaHost}/${url}`
