import type { CountryCode } from 'libphonenumber-js'

// What the app knows of countries without a list of them. That, with names and dialling codes, is in phone_countries.ts
// and loads with the phone field.

export type { CountryCode }

/** How the cloud learns where a user lives, and by which sign the app knew. */
export interface UserCountryModel {
  readonly method: UserCountryMethod
  readonly countryCode: string
}

const userCountryMethods = { unknown: 0, phoneNumber: 1, gps: 2, phoneTimezone: 3 } as const
type UserCountryMethod = keyof typeof userCountryMethods

export function userCountryToJson({ method, countryCode }: UserCountryModel): { Method: number; CountryCode: string } {
  return { Method: userCountryMethods[method], CountryCode: countryCode }
}

/** Geocoders name the parts of the United Kingdom; the cloud knows only the whole. */
export function normalizeCountryCode(code: string): string {
  const upper = code.toUpperCase()
  return /^(GB-(ENG|SCT|WLS|NIR)|XG)$/.test(upper) ? 'GB' : upper
}
