/** Removes all VAT fields from a server response, at any depth. Used for users who shouldn't see VAT. */
export function omitVatFields<T>(record: T): T {
  if (Array.isArray(record)) return record.map(omitVatFields) as T
  if (typeof record !== 'object' || record === null) return record
  const entries = Object.entries(record).filter(([key]) => !/vat/i.test(key))
  return Object.fromEntries(entries.map(([key, value]) => [key, omitVatFields(value)])) as T
}
