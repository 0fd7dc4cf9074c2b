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

/** What came makes no sense in these places. Says which, never what stood there. */
export class UnreadableData extends Error {
  override readonly name = 'UnreadableData'

  constructor(what: string, places: readonly string[]) {
    super(`${what}: ${places.join(', ') || 'all of it'}`)
  }
}

const reported = new Set<string>()

/** Sixty devices with the same fault are one fault. */
function reportOnce(where: string, error: UnreadableData): void {
  if (reported.size > 200) reported.clear()
  if (reported.has(error.message)) return
  reported.add(error.message)
  reportFault(where, error)
}

/**
 * Reads a record as far as it makes sense: a field of another type than expected counts as missing, as long as the
 * record can do without it. Nothing when it can't.
 */
export function readRecord<T extends z.ZodMiniType>(
  schema: T,
  value: unknown,
  name: string,
): { readonly data: z.output<T> } | undefined {
  let rest = value
  const dropped: string[] = []
  for (;;) {
    const result = z.safeParse(schema, rest)
    const places = result.error?.issues.map(({ path }) => path) ?? []
    if (result.success) {
      if (dropped.length > 0) reportOnce('fields were left out', new UnreadableData(name, dropped))
      return result
    }
    const wrong = places.map(path => withoutMissing(rest, path)).filter(path => path.length > 0)
    if (wrong.length < places.length || wrong.length === 0) {
      reportOnce("a record can't be read", new UnreadableData(name, places.map(String)))
      return undefined
    }
    rest = structuredClone(rest)
    for (const path of wrong) {
      drop(rest, path)
      dropped.push(path.join('.'))
    }
  }
}

type Path = readonly PropertyKey[]

/** A field that isn't there can't be dropped: what it is missing in makes no sense without it. */
function withoutMissing(value: unknown, path: Path): Path {
  for (let length = path.length; length > 0; length--) {
    const part = path.slice(0, length)
    const at = part.reduce<unknown>((inner, key) => (inner as Record<PropertyKey, unknown> | undefined)?.[key], value)
    if (at !== undefined) return part
  }
  return []
}

function drop(value: unknown, path: Path): void {
  const last = path.at(-1)
  const owner = path.slice(0, -1).reduce<unknown>((inner, key) => (inner as Record<PropertyKey, unknown>)?.[key], value)
  if (last !== undefined && typeof owner === 'object' && owner !== null) {
    ;(owner as Record<PropertyKey, unknown>)[last] = undefined
  }
}

function readAll<T extends z.ZodMiniType>(schema: T, items: readonly unknown[], name: string): z.output<T>[] {
  return items.flatMap(item => {
    const record = readRecord(schema, item, name)
    return record ? [record.data] : []
  })
}

/** A list within a record. Members that can't be read are left out; missing, it is empty. */
export function listOf<T extends z.ZodMiniType>(schema: T, name: string) {
  return z.pipe(
    z.nullish(z.array(z.unknown())),
    z.transform(items => readAll(schema, items ?? [], name)),
  )
}

/**
 * A list that is the whole answer. Missing it is no answer, and when no member can be read the cloud speaks of something
 * else: either would look as if the user had nothing.
 */
export function answeredList<T extends z.ZodMiniType>(schema: T, name: string) {
  return z.pipe(
    z.array(z.unknown()),
    z.transform((items, context): z.output<T>[] => {
      const records = readAll(schema, items, name)
      if (records.length === 0 && items.length > 0) {
        context.issues.push({ code: 'custom', message: `no ${name} can be read`, input: items.length })
      }
      return records
    }),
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

/** For a record that makes no sense without one of the members that this app knows. */
export function requiredMember<Member extends string>(kind: {
  readonly fromWire: (wire: unknown) => Member | undefined
}) {
  return z.pipe(
    z.unknown(),
    z.transform((wire, context): Member => {
      const member = kind.fromWire(wire)
      if (member !== undefined) return member
      context.issues.push({ code: 'custom', message: 'unknown member', input: wire })
      return z.NEVER
    }),
  )
}
