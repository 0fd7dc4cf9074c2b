/**
 * What the phone's clock is set to, such as "Europe/Berlin". By one of its names: browsers also use older ones. The first
 * question costs an old phone a tenth of a second.
 */
export const phoneTimeZone = (): string => new Intl.DateTimeFormat().resolvedOptions().timeZone ?? ''
