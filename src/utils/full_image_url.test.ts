/*
 * Checks that a relative path gets the media host in front, while empty, local and absolute URLs
 * pass through unchanged.
 */
import { expect, it } from 'vitest'
import { AppConfig } from '../kernel/app_config'
import { toFullImageUrl } from './full_image_url'

it('adds the host only to short URLs', () => {
  expect(toFullImageUrl('media/a.jpg')).toBe(`${AppConfig.mediaHost}/media/a.jpg`)
  for (const path of ['', '/a.jpg', 'file://a', 'assets/a', 'http://a', 'https://a'])
    expect(toFullImageUrl(path)).toBe(path)
})
