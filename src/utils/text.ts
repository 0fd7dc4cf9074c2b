import { AppConfig } from '../kernel/app_config'

export function capitalize(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1)
}

/** Encodes query parameters for links such as `mailto:`, in which spaces must be "%20" instead of "+". */
export function encodeQueryParameters(parameters: Readonly<Record<string, string>>): string {
  return Object.entries(parameters)
    .map(([key, value]) => `${encodeURIComponent(key)}=${encodeURIComponent(value)}`)
    .join('&')
}

/** "2023-05-23 11:47:12" in UTC, the format of the analytics services. */
export function formatUtcDateTime(seconds: number): string {
  return new Date(seconds * 1000).toISOString().slice(0, 19).replace('T', ' ')
}

/** Local time of the phone with its UTC offset: "2023-05-23T13:47:12+02:00". */
export function formatLocalTimeWithUtcOffset(date: Date): string {
  const offset = -date.getTimezoneOffset()
  const two = (value: number) => String(Math.floor(Math.abs(value))).padStart(2, '0')
  const local = new Date(date.getTime() + offset * 60_000).toISOString().slice(0, 19)
  return `${local}${offset < 0 ? '-' : '+'}${two(offset / 60)}:${two(offset % 60)}`
}

/**
 * Formats a number with commas: "20,000". In other regions than the US, a comma could be read as a decimal comma, so it's
 * a thin space there. Doesn't use `Intl.NumberFormat`, since its first use takes 0.1 s on an old phone.
 */
export function addThousandsSeparators(count: number): string {
  return String(count).replace(/\B(?=(\d{3})+$)/g, AppConfig.userRegion === 'us' ? ',' : '\u202f')
}

/** Keeps a short text on one line, such as "Dec 31, 2026" or "5 min ago". */
export function makeSpacesNonBreaking(text: string): string {
  return text.replaceAll(' ', '\u00a0')
}

export function decapitalize(text: string): string {
  return text.charAt(0).toLowerCase() + text.slice(1)
}

/**
 * Sorts items by name. Ignores upper and lower case, and puts "8 point" before "10 point". Creating a collator is slow
 * and would delay each start of the app, so it's only created if there is something to sort.
 */
export function sortByName<T>(items: readonly T[], nameOf: (item: T) => string): readonly T[] {
  if (items.length < 2) return items
  const byName = new Intl.Collator(undefined, { sensitivity: 'base', numeric: true })
  return items.toSorted((one, other) => byName.compare(nameOf(one), nameOf(other)))
}
