import { expect, it, vi } from 'vitest'
import { openExternalUrl } from './external_links'

it('gives an external page no access to the app’s window', () => {
  const opened = { opener: 'the app' }
  const open = vi.fn<() => object | null>(() => opened)
  vi.stubGlobal('window', { open })
  expect([openExternalUrl('https://example.com'), opened.opener]).toEqual([true, null])
  open.mockReturnValue(null)
  expect(openExternalUrl('https://example.com')).toBe(false)
  vi.unstubAllGlobals()
})
