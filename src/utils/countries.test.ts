/*
 * Checks country code normalization, the serialized form of the user's country, the search over
 * countries with dialing codes and the phone number masks, by comparing real results with literal
 * values.
 */
import { expect, it } from 'vitest'
import { normalizeCountryCode, serializeUserCountry } from './countries'
import { getCountriesWithDialingCodes, phoneMask, searchCountries } from './phone_countries'

it('converts country codes to the server’s format', () => {
  // Codes are uppercased before matching, and only the four listed parts and XG become GB, so
  // `GB-XXX` keeps its suffix.
  expect(['gb-eng', 'XG', 'de', 'GB-XXX'].map(normalizeCountryCode)).toEqual(['GB', 'GB', 'DE', 'GB-XXX'])
  expect(serializeUserCountry({ method: 'gps', countryCode: 'DE' })).toEqual({ Method: 2, CountryCode: 'DE' })
})

it('finds a country by name, adjective or dialing code', () => {
  const codes = (query: string) => searchCountries(query).map(({ code }) => code)
  // US and CA lead the list. AX right after AF shows that the rest isn't sorted by code.
  expect(
    getCountriesWithDialingCodes()
      .slice(0, 4)
      .map(({ code }) => code),
  ).toEqual(['US', 'CA', 'AF', 'AX'])
  expect(codes(' dutch ')).toEqual(['NL'])
  expect(codes('+49')).toEqual(['DE'])
  expect(codes('germ')).toEqual(['DE'])
  expect(codes('')).toHaveLength(getCountriesWithDialingCodes().length)
})

it.each(['US', 'DE', 'GB', 'RU', 'AR'] as const)('returns the format of phone numbers in %s', code => {
  const masks = {
    US: '(###) ###-####',
    DE: '#### #######',
    GB: '#### ######',
    RU: '### ### ## ##',
    AR: '# ## #### ####',
  }
  expect(phoneMask(code)).toBe(masks[code])
})
