import {
  AsYouType,
  type CountryCode,
  getCountries,
  getCountryCallingCode,
  isSupportedCountry,
  Metadata,
  parsePhoneNumberFromString,
} from 'libphonenumber-js'
import type { UserRegion } from '../../kernel/app_config'

/** A number as its field shows it: the country, and the rest in the country's own grouping. */
export interface PhoneEntry {
  readonly country: CountryCode
  readonly text: string
}

export type PhoneProblem = 'validatorNonEmpty' | 'validatorNonValidPhone'

const european =
  'AL AD AT BY BE BA BG HR CY CZ DK EE FI FR DE GR HU IS IE IT XK LV LI LT LU MT MD MC ME NL MK NO PL PT RO RU SM RS SK SI ES SE CH TR UA GB VA'.split(
    ' ',
  )

/** Where a field starts: the phone's own country where that says something, else the largest of its region. */
export function defaultPhoneCountry(region: UserRegion, own?: string): CountryCode {
  if (region === 'us') return 'US'
  return own && european.includes(own) && isSupportedCountry(own) ? own : 'DE'
}

export const dialCodeOf = (country: CountryCode): string => `+${getCountryCallingCode(country)}`

/**
 * What the field shows after an edit. Text that begins with "+", as an address book fills it in, brings its own country;
 * it is left alone until it is a whole number.
 */
export function enterPhone(text: string, country: CountryCode): PhoneEntry {
  const digits = digitsOf(text)
  if (!text.trimStart().startsWith('+')) return { country, text: formatNational(digits, country) }
  return readPhone(`+${digits}`) ?? { country, text: `+${digits}` }
}

/** A stored number, or undefined when it isn't one. */
export function readPhone(international: string): PhoneEntry | undefined {
  const number = parsePhoneNumberFromString(international)
  if (!number?.isValid()) return undefined
  const country =
    number.country ?? getCountries().find(code => getCountryCallingCode(code) === number.countryCallingCode)
  return country && { country, text: formatNational(number.nationalNumber, country) }
}

/** The number to keep: "+14155552671", or the empty text when there is none. */
export function writePhone({ country, text }: PhoneEntry): string {
  const digits = digitsOf(text)
  if (digits === '') return ''
  if (text.startsWith('+')) return `+${digits}`
  const number = parsePhoneNumberFromString(digits, country)
  return number?.isValid() ? number.number : dialCodeOf(country) + digits
}

export function phoneProblem({ country, text }: PhoneEntry): PhoneProblem | undefined {
  if (digitsOf(text) === '') return 'validatorNonEmpty'
  const isValid = !text.startsWith('+') && parsePhoneNumberFromString(digitsOf(text), country)?.isValid()
  return isValid ? undefined : 'validatorNonValidPhone'
}

export const digitsOf = (text: string): string => text.replace(/\D/g, '')

/** In the country's own grouping, without the digit that people dial before a number at home. */
export function formatNational(digits: string, country: CountryCode): string {
  const { prefix, longest } = numberingOf(country)
  // Behind a dial code no number begins with a zero that is only dialled at home. Other prefixes may belong to it.
  const isHomePrefixed = prefix !== '' && digits.startsWith(prefix) && (prefix === '0' || digits.length > longest)
  const national = digits.slice(isHomePrefixed ? prefix.length : 0).slice(0, longest)
  if (national === '') return ''
  const grouped = new AsYouType(country)
    .input(prefix + national)
    .replace(new RegExp(`^${prefix}[\\s-]*`), '')
    .trim()
  // Where the prefix stands within brackets it can't be taken away.
  return digitsOf(grouped) === national ? grouped : national
}

function numberingOf(country: CountryCode): { readonly prefix: string; readonly longest: number } {
  const metadata = new Metadata()
  metadata.selectNumberingPlan(country)
  // The library has it, its types don't; it gives 0 where there is none.
  const plan = metadata.numberingPlan as (Metadata['numberingPlan'] & { nationalPrefix(): string | 0 }) | undefined
  return {
    prefix: String(plan?.nationalPrefix() || '').replaceAll('~', ''),
    longest: Math.max(...(plan?.possibleLengths() ?? [15])),
  }
}
