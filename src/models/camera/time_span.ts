import * as z from 'zod/mini'

const clock = /^(-?)(?:(\d+)\.)?(\d+(?::\d+)+)(?:\.\d+)?$/

/** Seconds. The cloud writes them as a number or as "days.hours:minutes:seconds.fraction". */
export function parseTimeSpan(span: unknown): number | undefined {
  if (typeof span === 'number') return Math.trunc(span)
  if (typeof span !== 'string') return undefined
  if (/^-?\d+$/.test(span)) return Number(span)
  const [, sign, days = '0', time] = clock.exec(span) ?? []
  if (time === undefined) return undefined
  const seconds = time.split(':').reduce((sum, part) => sum * 60 + Number(part), 0)
  return (sign === '-' ? -1 : 1) * (seconds + Number(days) * 86_400)
}

export const timeSpan = z.pipe(z.optional(z.unknown()), z.transform(parseTimeSpan))
