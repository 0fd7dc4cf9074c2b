/**
 * Milliseconds since a `Date.now()` timestamp. Unlike `performance.now()` this includes the time that the phone was
 * asleep. Infinity if the clock was set back since, so that anything cached counts as outdated.
 */
export function getMillisecondsSince(moment: number): number {
  const age = Date.now() - moment
  return age < 0 ? Number.POSITIVE_INFINITY : age
}

/** Minutes since 1970. Changes once a minute, for values that are shown to the minute. */
export const getMinutesSince1970 = (): number => Math.floor(Date.now() / 60_000)
