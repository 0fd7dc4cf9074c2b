// The demo's records were noted years ago. Told as they are, its newest photo would be old and its next charge long past.

const dayMs = 86_400_000

/** Moves all moments in the records on by the same days, so that what was noted last is less than a day old. */
export function asOfToday<T>(records: T, notedLast: number): T {
  const days = Math.floor((Date.now() - notedLast) / dayMs)
  return JSON.parse(JSON.stringify(records), (_, value) =>
    value?.expYear ? laterCard(value, days) : later(value, days),
  )
}

function later(value: unknown, days: number): unknown {
  if (typeof value === 'string' && /^\d{4}-\d\d-\d\dT/.test(value)) {
    return `${Temporal.PlainDate.from(value.slice(0, 10)).add({ days })}${value.slice(10)}`
  }
  // Moments are the only numbers of this size. Some count seconds.
  if (typeof value !== 'number' || value < 1e9) return value
  return value + (days * dayMs) / (value < 1e11 ? 1000 : 1)
}

function laterCard(card: { readonly expYear: number; readonly expMonth: number }, days: number) {
  const { year, month } = new Temporal.PlainDate(card.expYear, card.expMonth, 1).add({ days })
  return { ...card, expYear: year, expMonth: month }
}
