import { getCountries, getExampleNumber } from 'libphonenumber-js'
import examples from 'libphonenumber-js/mobile/examples'
import { expect, it } from 'vitest'
import {
  formatNationalPhoneNumber,
  formatPhoneNumberForStorage,
  formatPhoneNumberInput,
  getPhoneNumberError,
  type PhoneNumberFieldValue,
  parseStoredPhoneNumber,
  removeNonDigits,
} from './phone_number'

it.each([
  ['US', '4155552671', '(415) 555-2671', '+14155552671'],
  ['US', '41555526719', '(415) 555-2671', '+14155552671'],
  ['US', 'tel. 415 555-2671', '(415) 555-2671', '+14155552671'],
  ['US', '+1 415 555 2671', '(415) 555-2671', '+14155552671'],
  ['GB', '07400123456', '7400 123456', '+447400123456'],
  ['DE', '01712345678', '171 2345678', '+491712345678'],
  ['SE', '0701', '70-1', '+46701'],
  ['GB', '740', '740', '+44740'],
  ['US', '', '', ''],
  ['US', '+44740', '+44740', '+44740'],
  ['DE', '0049 171 2345678', '171 2345678', '+491712345678'],
  ['US', '011 49 171 2345678', '171 2345678', '+491712345678'],
  ['GB', '(0049) 171 2345678', '171 2345678', '+491712345678'],
] as const)('%s: "%s" is shown as "%s" and stored as "%s"', (country, typed, shown, stored) => {
  const entry = formatPhoneNumberInput(typed, country)
  expect(entry.text).toBe(shown)
  expect(formatPhoneNumberForStorage(entry)).toBe(stored)
})

it('detects the country of an international number', () => {
  expect(formatPhoneNumberInput('+447400123456', 'US')).toEqual({ country: 'GB', text: '7400 123456' })
  expect(parseStoredPhoneNumber('+16045551234')?.country).toBe('CA')
  expect(parseStoredPhoneNumber('4155552671')).toBeUndefined()
})

it.each([
  ['DE', '0049 171 2345678', '+491712345678'],
  ['DE', '0171 2345678', '+491712345678'],
  ['DE', '+44 7400 123456', '+447400123456'],
  ['CA', '011 49 171 2345678', '+491712345678'],
] as const)('%s: stores %s, typed character by character, as %s', (country, typed, stored) => {
  let entry: PhoneNumberFieldValue = { country, text: '' }
  for (const character of typed) entry = formatPhoneNumberInput(entry.text + character, entry.country)
  expect(formatPhoneNumberForStorage(entry)).toBe(stored)
})

it('distinguishes an empty number from an invalid one', () => {
  expect(getPhoneNumberError({ country: 'US', text: '' })).toBe('validatorNonEmpty')
  expect(getPhoneNumberError({ country: 'US', text: '(415) 555-26' })).toBe('validatorNonValidPhone')
  expect(getPhoneNumberError({ country: 'US', text: '(415) 555-2671' })).toBeUndefined()
})

it('keeps all digits in every country when a number is formatted repeatedly', () => {
  for (const country of getCountries()) {
    const digits = String(getExampleNumber(country, examples)?.nationalNumber ?? '')
    const once = formatNationalPhoneNumber(digits, country)
    expect([country, removeNonDigits(once)]).toEqual([country, digits])
    expect(formatNationalPhoneNumber(removeNonDigits(once), country)).toBe(once)
  }
})
