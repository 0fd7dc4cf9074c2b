/** Returns the same direction as an angle from 0 up to 360 degrees, exclusive. */
export const wrapDegrees = (degrees: number): number => ((degrees % 360) + 360) % 360

/** Returns the angle between two directions, from 0 to 180 degrees. */
export const getAngleBetween = (a: number, b: number): number => Math.abs(wrapDegrees(a - b + 180) - 180)
