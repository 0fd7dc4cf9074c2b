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

/** Content of a phone number field: the country, and the number in the country's format. */
export interface PhoneNumberFieldValue {
  readonly country: CountryCode
  readonly text: string
}

export type PhoneNumberError = 'validatorNonEmpty' | 'validatorNonValidPhone'

const european =
  'AL AD AT BY BE BA BG HR CY CZ DK EE FI FR DE GR HU IS IE IT XK LV LI LT LU MT MD MC ME NL MK NO PL PT RO RU SM RS SK SI ES SE CH TR UA GB VA'.split(
    ' ',
  )

/** Initial country of a field: the phone's country if it belongs to the region, else the region's largest country. */
export function defaultPhoneCountry(region: UserRegion, phoneCountry?: string): CountryCode {
  if (region === 'us') return 'US'
  return phoneCountry && european.includes(phoneCountry) && isSupportedCountry(phoneCountry) ? phoneCountry : 'DE'
}

export const getCountryDialCode = (country: CountryCode): string => `+${getCountryCallingCode(country)}`

/**
 * Formats the text of the field after an edit. Text that starts with "+", "00" or, in North America, "011", for example
 * from an address book, determines the country. It isn't formatted until the number is complete.
 */
export function formatPhoneNumberInput(text: string, country: CountryCode): PhoneNumberFieldValue {
  const digits = removeNonDigits(text)
  const hasPlus = text.trimStart().startsWith('+')
  const callPrefix = getCountryCallingCode(country) === '1' ? /^(00|011)/ : /^00/
  if (hasPlus || callPrefix.test(digits)) {
    const international = `+${hasPlus ? digits : digits.replace(callPrefix, '')}`
    return parseStoredPhoneNumber(international) ?? { country, text: international }
  }
  // Keeps a single zero, since a second one may follow.
  return { country, text: digits === '0' ? digits : formatNationalPhoneNumber(digits, country) }
}

/** Parses a stored number. Undefined if it isn't valid. */
export function parseStoredPhoneNumber(international: string): PhoneNumberFieldValue | undefined {
  const number = parsePhoneNumberFromString(international)
  if (!number?.isValid()) return undefined
  const country =
    number.country ?? getCountries().find(code => getCountryCallingCode(code) === number.countryCallingCode)
  return country && { country, text: formatNationalPhoneNumber(number.nationalNumber, country) }
}

/** Returns the number to store: "+14155552671", or an empty string if there is none. */
export function formatPhoneNumberForStorage({ country, text }: PhoneNumberFieldValue): string {
  const digits = removeNonDigits(text)
  if (digits === '') return ''
  if (text.startsWith('+')) return `+${digits}`
  const number = parsePhoneNumberFromString(digits, country)
  return number?.isValid() ? number.number : getCountryDialCode(country) + digits
}

export function getPhoneNumberError({ country, text }: PhoneNumberFieldValue): PhoneNumberError | undefined {
  if (removeNonDigits(text) === '') return 'validatorNonEmpty'
  const isValid = !text.startsWith('+') && parsePhoneNumberFromString(removeNonDigits(text), country)?.isValid()
  return isValid ? undefined : 'validatorNonValidPhone'
}

export const removeNonDigits = (text: string): string => text.replace(/\D/g, '')

/**
 * Formats a phone number in the style of its country. Leaves out the trunk prefix, such as 0, which is only dialed
 * within the country.
 */
export function formatNationalPhoneNumber(digits: string, country: CountryCode): string {
  const { prefix, longest } = numberingOf(country)
  // If a country's trunk prefix is 0, a leading zero is always this prefix. If a country has another prefix, such as 1
  // or 8, a complete number may start with the same digit. So the digit is only removed if the number would otherwise
  // be too long.
  const hasTrunkPrefix = prefix !== '' && digits.startsWith(prefix) && (prefix === '0' || digits.length > longest)
  const national = digits.slice(hasTrunkPrefix ? prefix.length : 0).slice(0, longest)
  if (national === '') return ''
  const grouped = new AsYouType(country)
    .input(prefix + national)
    .replace(new RegExp(`^${prefix}[\\s-]*`), '')
    .trim()
  // For some countries, the formatted number has its prefix in brackets, where the code above can't remove it. Then
  // the number stays unformatted.
  return removeNonDigits(grouped) === national ? grouped : national
}

function numberingOf(country: CountryCode): { readonly prefix: string; readonly longest: number } {
  const metadata = new Metadata()
  metadata.selectNumberingPlan(country)
  // `nationalPrefix` is missing in the library's types. It returns 0 if there is none.
  const plan = metadata.numberingPlan as (Metadata['numberingPlan'] & { nationalPrefix(): string | 0 }) | undefined
  return {
    prefix: String(plan?.nationalPrefix() || '').replaceAll('~', ''),
    longest: Math.max(...(plan?.possibleLengths() ?? [15])),
  }
}
