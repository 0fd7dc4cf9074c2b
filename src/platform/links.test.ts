import { expect, it, vi } from 'vitest'
import { openLink } from './links'

it('gives an external page no access to the app’s window', () => {
  const opened = { opener: 'the app' }
  const open = vi.fn<() => object | null>(() => opened)
  vi.stubGlobal('window', { open })
  expect([openLink('https://example.com'), opened.opener]).toEqual([true, null])
  open.mockReturnValue(null)
  expect(openLink('https://example.com')).toBe(false)
  vi.unstubAllGlobals()
})
