// Moves the dates of the demo data, which is years old, close to today. Otherwise its latest photo would look outdated,
// and its next charge would be in the past.

const dayMs = 86_400_000

/**
 * Shifts all dates in the data by the same number of days. The newest photo or sync then is less than a day old.
 * `newestDateMs` is its original time.
 */
export function shiftDatesToToday<T>(records: T, newestDateMs: number): T {
  const days = Math.floor((Date.now() - newestDateMs) / dayMs)
  return JSON.parse(JSON.stringify(records), (_, value) =>
    value?.expYear ? laterCard(value, days) : later(value, days),
  )
}

function later(value: unknown, days: number): unknown {
  if (typeof value === 'string' && /^\d{4}-\d\d-\d\dT/.test(value)) {
    return `${Temporal.PlainDate.from(value.slice(0, 10)).add({ days })}${value.slice(10)}`
  }
  // Only timestamps are this large. Some are in seconds, some in milliseconds.
  if (typeof value !== 'number' || value < 1e9) return value
  return value + (days * dayMs) / (value < 1e11 ? 1000 : 1)
}

function laterCard(card: { readonly expYear: number; readonly expMonth: number }, days: number) {
  const { year, month } = new Temporal.PlainDate(card.expYear, card.expMonth, 1).add({ days })
  return { ...card, expYear: year, expMonth: month }
}
