/**
 * A record of the cloud without what it tells of VAT, at any depth: for users who aren't to see any. What is never read
 * can't be shown by mistake.
 */
export function withoutVat<T>(record: T): T {
  if (Array.isArray(record)) return record.map(withoutVat) as T
  if (typeof record !== 'object' || record === null) return record
  const rest = Object.entries(record).filter(([key]) => !/vat/i.test(key))
  return Object.fromEntries(rest.map(([key, value]) => [key, withoutVat(value)])) as T
}
