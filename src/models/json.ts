import * as z from 'zod/mini'
import { reportFault } from '../kernel/faults'

// How the app reads JSON: tolerant where it can go on, strict where it can't. A record's schema carries its name, and
// its type is inferred from it; absent values are undefined, never null.

/** May be missing or null. */
export function optional<T extends z.ZodMiniType>(schema: T) {
  return z.pipe(
    z.nullish(schema),
    z.transform(value => (value ?? undefined) as z.output<T> | undefined),
  )
}

/** The cloud writes some whole numbers as 3.0 or 99.9. */
export const whole = z.pipe(z.number(), z.transform(Math.trunc))

/** What stands when the value is missing, null or of another kind. */
export function withDefault<T extends z.ZodMiniType>(schema: T, fallback: z.output<T>) {
  return z.catch(schema, fallback as z.core.util.NoUndefined<z.output<T>>)
}

/** A list whose unreadable members are left out, with a line in the log. Missing, it is empty. */
export function listOf<T extends z.ZodMiniType>(schema: T, name: string) {
  return z.pipe(
    z.nullish(z.array(z.unknown())),
    z.transform(items =>
      (items ?? []).flatMap(item => {
        const result = z.safeParse(schema, item)
        if (result.success) return [result.data]
        reportFault(`a ${name} that can't be read was left out`, result.error.message)
        return []
      }),
    ),
  )
}

/**
 * An enumeration whose members have names of their own on the wire:
 * `const UserAction = wireEnum({ rateInStore: 'LeaveInStore', postpone: 'Postpone' })`.
 */
export function wireEnum<const Names extends Readonly<Record<string, string | number>>>(names: Names) {
  type Member = keyof Names & string
  // The app's own stores hold the members' names. Where a word is both, it is the wire's.
  const members = new Map<unknown, Member>([
    ...Object.keys(names).map(member => [member, member as Member] as const),
    ...Object.entries(names).map(([member, wire]) => [wire, member as Member] as const),
  ])
  const fromWire = (wire: unknown) => members.get(wire)
  return {
    members: Object.keys(names) as readonly Member[],
    toWire: (member: Member) => names[member],
    fromWire,
    /** An unknown member reads as undefined. */
    optional: z.pipe(z.optional(z.unknown()), z.transform(fromWire)),
    /** A missing member reads as undefined, an unknown one as the fallback. */
    optionalOr: <Fallback extends Member>(fallback: Fallback) =>
      z.pipe(
        z.optional(z.unknown()),
        z.transform(wire => (wire === undefined || wire === null ? undefined : (fromWire(wire) ?? fallback))),
      ),
    /** An unknown or missing member reads as the fallback. */
    or: <Fallback extends Member>(fallback: Fallback) =>
      z.pipe(
        z.optional(z.unknown()),
        z.transform(wire => fromWire(wire) ?? fallback),
      ),
  }
}
