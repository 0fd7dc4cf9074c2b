/**
 * Deep equality of plain values: strings, numbers, arrays and objects of them. Missing properties count as undefined.
 * Instances of classes, such as files and `Temporal` values, are only equal if they are identical.
 */
export function isDeepEqual(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true
  if (!isPlainObjectOrArray(a) || !isPlainObjectOrArray(b) || Array.isArray(a) !== Array.isArray(b)) return false
  if (Array.isArray(a) && a.length !== b.length) return false
  return (
    Object.keys(a).every(key => isDeepEqual(a[key], b[key])) &&
    Object.keys(b).every(key => key in a || b[key] === undefined)
  )
}

function isPlainObjectOrArray(value: unknown): value is Readonly<Record<string, unknown>> {
  if (typeof value !== 'object' || value === null) return false
  // The content of dates, files and the like isn't in properties, so two different ones would look equal.
  const prototype = Object.getPrototypeOf(value)
  return prototype === Object.prototype || prototype === Array.prototype || prototype === null
}
