/*
 * Checks that a search finds countries by alternative names, partial or unaccented text,
 * nationality and dialing code.
 */
import { expect, it } from 'vitest'
import { searchCountries } from './phone_countries'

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
  expect(searchCountries(query).map(country => country.code)).toContain(code)
})
