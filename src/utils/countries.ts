import type { CountryCode } from 'libphonenumber-js'
import type { UserRegion } from '../kernel/app_config'

// What the app knows of countries without a list of them. That, with names and dialling codes, is in phone_countries.ts
// and loads with the phone field.

export type { CountryCode }

/** How the cloud learns where a user lives, and by which sign the app knew. */
export interface UserCountryModel {
  readonly method: UserCountryMethod
  readonly countryCode: string
}

const userCountryMethods = { unknown: 0, phoneNumber: 1, gps: 2, phoneTimezone: 3 } as const
export type UserCountryMethod = keyof typeof userCountryMethods

export function userCountryToJson({ method, countryCode }: UserCountryModel): { Method: number; CountryCode: string } {
  return { Method: userCountryMethods[method], CountryCode: countryCode }
}

/** Where the European cloud serves, by the names that a geocoder gives in English. */
const europe: Readonly<Record<string, CountryCode>> = {
  Albania: 'AL',
  Andorra: 'AD',
  Austria: 'AT',
  Belarus: 'BY',
  Belgium: 'BE',
  'Bosnia and Herzegovina': 'BA',
  Bulgaria: 'BG',
  Croatia: 'HR',
  Cyprus: 'CY',
  'Czech Republic': 'CZ',
  Czechia: 'CZ',
  Denmark: 'DK',
  England: 'GB',
  Estonia: 'EE',
  Finland: 'FI',
  France: 'FR',
  Germany: 'DE',
  Greece: 'GR',
  Hungary: 'HU',
  Iceland: 'IS',
  Ireland: 'IE',
  Italy: 'IT',
  Kosovo: 'XK',
  Latvia: 'LV',
  Liechtenstein: 'LI',
  Lithuania: 'LT',
  Luxembourg: 'LU',
  Malta: 'MT',
  Moldova: 'MD',
  Monaco: 'MC',
  Montenegro: 'ME',
  Netherlands: 'NL',
  'North Macedonia': 'MK',
  'Northern Ireland': 'GB',
  Norway: 'NO',
  Poland: 'PL',
  Portugal: 'PT',
  Romania: 'RO',
  Russia: 'RU',
  'San Marino': 'SM',
  Scotland: 'GB',
  Serbia: 'RS',
  Slovakia: 'SK',
  Slovenia: 'SI',
  Spain: 'ES',
  Sweden: 'SE',
  Switzerland: 'CH',
  Turkey: 'TR',
  Türkiye: 'TR',
  Ukraine: 'UA',
  'United Kingdom': 'GB',
  'Vatican City': 'VA',
  Wales: 'GB',
}

/** A first guess for someone who hasn't signed in: all but Europe is served by the American cloud. */
export function regionForCountryName(name: string): { country: CountryCode; region: UserRegion } {
  const country = Object.hasOwn(europe, name) ? europe[name] : undefined
  return country ? { country, region: 'eu' } : { country: 'US', region: 'us' }
}

/** Geocoders name the parts of the United Kingdom; the cloud knows only the whole. */
export function normalizeCountryCode(code: string): string {
  const upper = code.toUpperCase()
  return /^(GB-(ENG|SCT|WLS|NIR)|XG)$/.test(upper) ? 'GB' : upper
}
