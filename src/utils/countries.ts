import type { CountryCode } from 'libphonenumber-js'

// Helpers for country codes. The names and dialing codes are in phone_countries.ts. That file is large, so only pages
// with a phone number field load it.

export type { CountryCode }

/** The user's country, and how the app determined it. */
export interface UserCountryModel {
  readonly method: UserCountryMethod
  readonly countryCode: string
}

const userCountryMethods = { unknown: 0, phoneNumber: 1, gps: 2, phoneTimezone: 3 } as const
type UserCountryMethod = keyof typeof userCountryMethods

export function serializeUserCountry({ method, countryCode }: UserCountryModel): {
  Method: number
  CountryCode: string
} {
  return { Method: userCountryMethods[method], CountryCode: countryCode }
}

/**
 * Normalizes country codes from geocoders. Replaces separate codes for England, Scotland and so on with the code of
 * the United Kingdom.
 */
export function normalizeCountryCode(code: string): string {
  const upper = code.toUpperCase()
  return /^(GB-(ENG|SCT|WLS|NIR)|XG)$/.test(upper) ? 'GB' : upper
}
