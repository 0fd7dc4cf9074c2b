/**
 * The phone's time zone, such as "Europe/Berlin". Some browsers return outdated names. The first call is slow (0.1 s).
 */
export const getPhoneTimeZone = (): string => new Intl.DateTimeFormat().resolvedOptions().timeZone ?? ''

/** Time zones of European countries whose names don't start with "Europe/". */
const otherEuropeanTimeZones = [
  'Africa/Ceuta',
  'Arctic/Longyearbyen',
  'Asia/Famagusta',
  'Asia/Nicosia',
  'Atlantic/Azores',
  'Atlantic/Canary',
  'Atlantic/Jan_Mayen',
  'Atlantic/Madeira',
  'Atlantic/Reykjavik',
]

export const isEuropeanTimeZone = (timeZone: string): boolean =>
  timeZone.startsWith('Europe/') || otherEuropeanTimeZones.includes(timeZone)
