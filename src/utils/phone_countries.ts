import { type CountryCode, getCountries, getCountryCallingCode, getExampleNumber } from 'libphonenumber-js'
import examples from 'libphonenumber-js/mobile/examples'
import { demonyms } from './demonyms'

// Weighs as much as a small page: import it only from what loads with a phone field.

/** A country or territory with telephones. */
export interface PhoneCountry {
  readonly code: CountryCode
  /** In English: "Germany". */
  readonly name: string
  /** "German". Some territories have none. */
  readonly nationality: string
  /** "+49" */
  readonly dialCode: string
}

/** The two countries that most users live in, then all others by name. */
export function phoneCountries(): readonly PhoneCountry[] {
  list ??= makeList()
  return list
}

/** What else people call a country. */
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

/** Nobody types accents to find a country. */
const plain = (text: string): string => text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase()

/** By name, nationality or dialling code, as someone types it. */
export function findCountries(query: string): readonly PhoneCountry[] {
  const wanted = plain(query.trim())
  return phoneCountries().filter(({ code, name, nationality, dialCode }) =>
    [name, otherNames[code] ?? '', nationality, dialCode].some(each => plain(each).includes(wanted)),
  )
}

/** What a number there looks like without its dialling code: "(###) ###-####". */
export function phoneMask(code: CountryCode): string {
  const example = getExampleNumber(code, examples)
  if (!example) return ''
  const national = example.formatNational()
  // Many countries write a zero before a number at home, which has no place behind a dialling code.
  const hasPrefix = national.replace(/\D/g, '').length > example.nationalNumber.length
  const shown = hasPrefix ? example.formatInternational().replace(/^\+\d+ /, '') : national
  return shown.replace(/\d/g, '#')
}

let list: readonly PhoneCountry[] | undefined

function makeList(): readonly PhoneCountry[] {
  const names = new Intl.DisplayNames('en', { type: 'region' })
  const countries = getCountries().map(code => ({
    code,
    name: names.of(code) ?? code,
    nationality: demonyms.get(code) ?? '',
    dialCode: `+${getCountryCallingCode(code)}`,
  }))
  const { compare } = new Intl.Collator('en')
  const place = (code: CountryCode) => ['CA', 'US'].indexOf(code)
  return countries.sort((a, b) => place(b.code) - place(a.code) || compare(a.name, b.name))
}
