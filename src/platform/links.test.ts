import { expect, it, vi } from 'vitest'
import { openLink } from './links'

it('gives a page outside the app no hold on it', () => {
  const opened = { opener: 'the app' }
  const open = vi.fn<() => object | null>(() => opened)
  vi.stubGlobal('window', { open })
  expect([openLink('https://example.com'), opened.opener]).toEqual([true, null])
  open.mockReturnValue(null)
  expect(openLink('https://example.com')).toBe(false)
  vi.unstubAllGlobals()
})
