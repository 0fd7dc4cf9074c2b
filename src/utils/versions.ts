/** Compares versions for sorting: negative if `a` is lower. 3.10 equals 3.10.0. */
export function compareVersions(a: string, b: string): number {
  const left = a.split('.')
  const right = b.split('.')
  for (let at = 0; at < Math.max(left.length, right.length); at++) {
    const difference = comparePart(left[at] ?? '0', right[at] ?? '0')
    if (difference !== 0) return difference
  }
  return 0
}

/** Compares only the last parts of two firmware versions, because the other parts identify the product family. */
export function compareFirmwareBuildNumbers(a: string, b: string): number {
  return comparePart(a.split('.').at(-1) ?? '', b.split('.').at(-1) ?? '')
}

function comparePart(a: string, b: string): number {
  const isNumeric = /^\d+$/.test(a) && /^\d+$/.test(b)
  if (isNumeric) return Number(a) - Number(b)
  return a < b ? -1 : a > b ? 1 : 0
}
