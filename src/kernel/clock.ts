/**
 * How long ago a moment of `Date.now()` was. The page's own clock stands still while the phone sleeps, this one doesn't;
 * when somebody has set it back nobody knows, and the moment counts as long gone.
 */
export function ageMs(moment: number): number {
  const age = Date.now() - moment
  return age < 0 ? Number.POSITIVE_INFINITY : age
}

/** For what is told to the minute. */
export const thisMinute = (): number => Math.floor(Date.now() / 60_000)
