import * as z from 'zod/mini'

const clock = /^(-?)(?:(\d+)\.)?(\d+(?::\d+)+)(?:\.\d+)?$/

/** Parses a duration into seconds. The server sends a number or "days.hours:minutes:seconds.fraction". */
export function parseTimeSpan(span: unknown): number | undefined {
  if (typeof span === 'number') return Math.trunc(span)
  if (typeof span !== 'string') return undefined
  if (/^-?\d+$/.test(span)) return Number(span)
  const [, sign, days = '0', time] = clock.exec(span) ?? []
  if (time === undefined) return undefined
  const seconds = time.split(':').reduce((sum, part) => sum * 60 + Number(part), 0)
  return (sign === '-' ? -1 : 1) * (seconds + Number(days) * 86_400)
}

/** Formats whole seconds as "[-][days.]hours:minutes:seconds". */
export function formatTimeSpan(seconds: number): string {
  const size = Math.abs(Math.trunc(seconds))
  const days = Math.floor(size / 86_400)
  const two = (value: number) => String(Math.floor(value)).padStart(2, '0')
  const time = [(size % 86_400) / 3600, (size % 3600) / 60, size % 60].map(two).join(':')
  return `${seconds < 0 ? '-' : ''}${days > 0 ? `${days}.` : ''}${time}`
}

export const timeSpanSchema = z.pipe(z.optional(z.unknown()), z.transform(parseTimeSpan))
