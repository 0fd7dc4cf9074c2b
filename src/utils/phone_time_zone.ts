/**
 * The phone's time zone, such as "Europe/Berlin". Some browsers return outdated names. The first call is slow (0.1 s).
 */
export const getPhoneTimeZone = (): string => new Intl.DateTimeFormat().resolvedOptions().timeZone ?? ''
