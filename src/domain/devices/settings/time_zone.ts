import { AppConfig } from '../../../kernel/app_config'

/** For each time zone, the name that the server uses, and the name that users see. */
const zones = {
  dateline: ['Asia/Kamchatka', 'Kamchatka'],
  samoa: ['Pacific/Samoa', 'Samoa'],
  hawaiian: ['US/Hawaii', 'Hawaii'],
  alaskan: ['US/Alaska', 'Alaska'],
  arizona: ['US/Arizona', 'Arizona'],
  newfoundland: ['America/St_Johns', 'Newfoundland'],
  pacific: ['US/Pacific', 'Pacific'],
  mountain: ['US/Mountain', 'Mountain'],
  central: ['US/Central', 'Central'],
  eastern: ['US/Eastern', 'Eastern'],
  atlantic: ['Atlantic/Bermuda', 'Atlantic'],
  sAmerica: ['America/Barbados', 'South America'],
  mAtlantic: ['Atlantic/South_Georgia', 'Mid-Atlantic'],
  azores: ['Atlantic/Azores', 'Azores'],
  gmt: ['UTC', 'Greenwich'],
  wEurope: ['Europe/Madrid', 'Western Europe'],
  eEurope: ['Europe/Athens', 'Eastern Europe'],
  russian: ['Europe/Moscow', 'Russia'],
  arabian: ['Asia/Riyadh', 'Arabia'],
  wAsia: ['Asia/Ashgabat', 'Western Asia'],
  cAsia: ['Asia/Almaty', 'Central Asia'],
  seAsia: ['Asia/Bangkok', 'Southeast Asia'],
  china: ['Asia/Pyongyang', 'China'],
  tokyo: ['Asia/Tokyo', 'Tokyo'],
  ausEastern: ['Australia/Sydney', 'Eastern Australia'],
  cPacific: ['Pacific/Noumea', 'Central Pacific'],
  reykjavik: ['Atlantic/Reykjavik', 'Reykjavik'],
  // Before the other zones with the same time: `findTimeZoneMatchingPhone` returns the first one, for example in Ireland.
  london: ['Europe/London', 'London'],
  faroe: ['Atlantic/Faroe', 'Faroe Islands'],
  lisbon: ['Europe/Lisbon', 'Lisbon'],
  rome: ['Europe/Rome', 'Rome'],
  sanMarino: ['Europe/San_Marino', 'San Marino'],
  andorra: ['Europe/Andorra', 'Andorra'],
  monaco: ['Europe/Monaco', 'Monaco'],
  ljubljana: ['Europe/Ljubljana', 'Ljubljana'],
  podgorica: ['Europe/Podgorica', 'Podgorica'],
  tirane: ['Europe/Tirane', 'Tirana'],
  sarajevo: ['Europe/Sarajevo', 'Sarajevo'],
  skopje: ['Europe/Skopje', 'Skopje'],
  prague: ['Europe/Prague', 'Prague'],
  belgrade: ['Europe/Belgrade', 'Belgrade'],
  brussels: ['Europe/Brussels', 'Brussels'],
  madrid: ['Europe/Madrid', 'Madrid'],
  paris: ['Europe/Paris', 'Paris'],
  vatican: ['Europe/Vatican', 'Vatican'],
  zurich: ['Europe/Zurich', 'Zurich'],
  amsterdam: ['Europe/Amsterdam', 'Amsterdam'],
  oslo: ['Europe/Oslo', 'Oslo'],
  stockholm: ['Europe/Stockholm', 'Stockholm'],
  copenhagen: ['Europe/Copenhagen', 'Copenhagen'],
  warsaw: ['Europe/Warsaw', 'Warsaw'],
  vienna: ['Europe/Vienna', 'Vienna'],
  berlin: ['Europe/Berlin', 'Berlin'],
  kyiv: ['Europe/Kyiv', 'Kyiv'],
  bucharest: ['Europe/Bucharest', 'Bucharest'],
  vilnius: ['Europe/Vilnius', 'Vilnius'],
  riga: ['Europe/Riga', 'Riga'],
  chisinau: ['Europe/Chisinau', 'Chisinau'],
  helsinki: ['Europe/Helsinki', 'Helsinki'],
  athens: ['Europe/Athens', 'Athens'],
  istanbul: ['Europe/Istanbul', 'Istanbul'],
  sofia: ['Europe/Sofia', 'Sofia'],
  moscow: ['Europe/Moscow', 'Moscow'],
  minsk: ['Europe/Minsk', 'Minsk'],
  tallinn: ['Europe/Tallinn', 'Tallinn'],
  mariehamn: ['Europe/Mariehamn', 'Mariehamn'],
} as const satisfies Readonly<Record<string, readonly [zone: string, name: string]>>

type TimeZone = keyof typeof zones

const all = Object.keys(zones) as TimeZone[]
const american: readonly TimeZone[] = ['eastern', 'central', 'mountain', 'pacific', 'alaskan', 'hawaiian']
const european = all.slice(all.indexOf('reykjavik'))

/**
 * Whether the user is in Europe. Three time zones have different names there: for example, `Europe/Madrid` is shown as
 * "Madrid" in Europe, and as "Western Europe" elsewhere.
 */
const isEuropean = () => AppConfig.userRegion === 'eu'

const deviceZones = () => (isEuropean() ? european : american)

/**
 * The time zones that the user can select: the American ones from east to west, or about forty European ones by name.
 * Always includes the current one.
 */
export function getSelectableTimeZones(current: string | undefined): readonly string[] {
  const byName = (one: TimeZone, other: TimeZone) => zones[one][1].localeCompare(zones[other][1])
  const offered = (isEuropean() ? deviceZones().toSorted(byName) : deviceZones()).map(zoneName)
  return current === undefined || offered.includes(current) ? offered : [current, ...offered]
}

const zoneName = (zone: TimeZone): string => zones[zone][0]

/** Finds a time zone by the name that devices use. Undefined if the app doesn't know it. */
export function timeZoneOf(name: string): TimeZone | undefined {
  const same = all.filter(zone => zoneName(zone) === name)
  return isEuropean() ? same.at(-1) : same[0]
}

/** For example "Central, UTC−6". The UTC offset is today's, since it changes with daylight saving time. */
export function formatTimeZoneLabel(name: string, now = Temporal.Now.instant()): string {
  const zone = timeZoneOf(name)
  const label = zone ? zones[zone][1] : name
  const minutes = minutesAheadOfUtc(name, now)
  if (minutes === undefined) return label
  const [hours, rest] = [Math.trunc(Math.abs(minutes) / 60), Math.abs(minutes) % 60]
  return `${label}, UTC${minutes < 0 ? '−' : '+'}${hours}${rest ? `:${rest}` : ''}`
}

function minutesAheadOfUtc(name: string, now: Temporal.Instant): number | undefined {
  try {
    return now.toZonedDateTimeISO(name).offsetNanoseconds / 60e9
  } catch {
    // The phone doesn't know this time zone.
    return undefined
  }
}

/**
 * Returns the phone's time zone if devices support it. Otherwise, returns a supported zone with the same UTC offsets in
 * winter and summer, or else one with the same time today. Undefined if there is no such zone.
 */
export function findTimeZoneMatchingPhone(
  phone = Temporal.Now.timeZoneId(),
  now = Temporal.Now.instant(),
): string | undefined {
  const { year } = now.toZonedDateTimeISO('UTC')
  const seasons = [1, 7].map(month => Temporal.Instant.from(`${year}-${String(month).padStart(2, '0')}-15T12:00Z`))
  const offsetsOf = (name: string) => seasons.map(season => minutesAheadOfUtc(name, season)).join()
  const zoneNames = [...deviceZones(), ...all].map(zoneName)
  return (
    zoneNames.find(name => name === phone) ??
    zoneNames.find(name => offsetsOf(name) === offsetsOf(phone)) ??
    zoneNames.find(name => minutesAheadOfUtc(name, now) === minutesAheadOfUtc(phone, now))
  )
}
