import { type CountryCode, getCountries, getCountryCallingCode, getExampleNumber } from 'libphonenumber-js'
import examples from 'libphonenumber-js/mobile/examples'
import { nationalitiesByCountryCode } from './nationalities'

// This file is large. Only import it from components that are loaded on demand together with a phone field.

export interface CountryWithDialingCode {
  readonly code: CountryCode
  /** In English: "Germany". */
  readonly name: string
  /** "German". Empty for some territories. */
  readonly nationality: string
  /** "+49" */
  readonly dialCode: string
}

/** All countries: the US and Canada first, then the others by name. */
export function getCountriesWithDialingCodes(): readonly CountryWithDialingCode[] {
  list ??= makeList()
  return list
}

/** Other names of countries, for the search. */
const otherNames: Readonly<Partial<Record<CountryCode, string>>> = {
  AE: 'UAE Emirates',
  CD: 'DRC Zaire',
  CI: 'Ivory Coast',
  CV: 'Cape Verde',
  CZ: 'Czech Republic',
  GB: 'UK Great Britain England Scotland Wales',
  MK: 'FYROM',
  MM: 'Burma',
  NL: 'Holland',
  SZ: 'Swaziland',
  TL: 'East Timor',
  TR: 'Turkey',
  US: 'USA America',
}

/** Removes accents and case for the search. */
const removeAccentsAndCase = (text: string): string => text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase()

export function searchCountries(query: string): readonly CountryWithDialingCode[] {
  const searchText = removeAccentsAndCase(query.trim())
  return getCountriesWithDialingCodes().filter(({ code, name, nationality, dialCode }) =>
    [name, otherNames[code] ?? '', nationality, dialCode].some(each => removeAccentsAndCase(each).includes(searchText)),
  )
}

/** Format of a phone number without the dialing code: "(###) ###-####". */
export function phoneMask(code: CountryCode): string {
  const example = getExampleNumber(code, examples)
  if (!example) return ''
  const national = example.formatNational()
  // In many countries, the national format has an additional leading zero. For these countries, use the international
  // format without the dialing code.
  const hasPrefix = national.replace(/\D/g, '').length > example.nationalNumber.length
  const shown = hasPrefix ? example.formatInternational().replace(/^\+\d+ /, '') : national
  return shown.replace(/\d/g, '#')
}

let list: readonly CountryWithDialingCode[] | undefined

function makeList(): readonly CountryWithDialingCode[] {
  const names = new Intl.DisplayNames('en', { type: 'region' })
  const countries = getCountries().map(code => ({
    code,
    name: names.of(code) ?? code,
    nationality: nationalitiesByCountryCode.get(code) ?? '',
    dialCode: `+${getCountryCallingCode(code)}`,
  }))
  const { compare } = new Intl.Collator('en')
  const place = (code: CountryCode) => ['CA', 'US'].indexOf(code)
  return countries.sort((a, b) => place(b.code) - place(a.code) || compare(a.name, b.name))
}
