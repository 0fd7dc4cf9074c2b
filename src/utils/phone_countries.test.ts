import { expect, it } from 'vitest'
import { findCountries } from './phone_countries'

it.each([
  ['UK', 'GB'],
  ['Britain', 'GB'],
  ['usa', 'US'],
  ['Turkey', 'TR'],
  ['Turkiye', 'TR'],
  ['Ivory', 'CI'],
  ['Cote d', 'CI'],
  ['+49', 'DE'],
  ['german', 'DE'],
] as const)('"%s" finds %s', (query, code) => {
  expect(findCountries(query).map(country => country.code)).toContain(code)
})
