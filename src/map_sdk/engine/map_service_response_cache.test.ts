import { expect, it } from 'vitest'
import { MapServiceResponseCache } from './map_service_response_cache'

it('returns a response as often as it is needed, and drops the oldest ones first', async () => {
  const recent = new MapServiceResponseCache(10)
  const add = (url: string, text: string) => recent.add(url, new Blob([text]), new Headers({ Expires: 'soon' }))
  const textOf = (url: string) => recent.get(url)?.text()
  add('a', 'aaaa')
  add('b', 'bbbb')
  expect([await textOf('a'), await textOf('a'), recent.get('a')?.headers.get('Expires')]).toEqual([
    'aaaa',
    'aaaa',
    'soon',
  ])
  // Adding a response again makes it the newest one.
  add('a', 'AAAA')
  add('c', 'cccc')
  expect([await textOf('a'), await textOf('b'), await textOf('c')]).toEqual(['AAAA', undefined, 'cccc'])
  add('d', 'too large for all')
  expect(recent.get('a')).toBeUndefined()
})
