/**
 * Compares versions: negative if `a` is lower. 3.10 equals 3.10.0. Returns NaN if one of them isn't a version, such as
 * "unknown": all comparisons with the result are false then.
 */
export function compareVersions(a: string, b: string): number {
  const left = a.split('.').map(toNumber)
  const right = b.split('.').map(toNumber)
  if ([...left, ...right].some(Number.isNaN)) return Number.NaN
  for (let at = 0; at < Math.max(left.length, right.length); at++) {
    const difference = (left[at] ?? 0) - (right[at] ?? 0)
    if (difference !== 0) return difference
  }
  return 0
}

/**
 * Like `compareVersions`, but only compares the last parts of two firmware versions, because the other parts identify
 * the product family.
 */
export const compareFirmwareBuildNumbers = (a: string, b: string): number =>
  toNumber(a.split('.').at(-1)) - toNumber(b.split('.').at(-1))

const toNumber = (part = ''): number => (/^\d+$/.test(part) ? Number(part) : Number.NaN)
