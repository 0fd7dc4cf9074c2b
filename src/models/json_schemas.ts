import * as z from 'zod/mini'
import { reportError } from '../kernel/error_reporting'

// Helpers for parsing JSON: tolerant for optional data, strict for required data. Schemas and their inferred types
// share a name. Missing values are undefined, never null.

/** Makes a schema accept missing values and null. The result is undefined for both. */
export function createOptionalSchema<T extends z.ZodMiniType>(schema: T) {
  return z.pipe(
    z.nullish(schema),
    z.transform(value => (value ?? undefined) as z.output<T> | undefined),
  )
}

/**
 * Removes the decimals of a number. The server sends some values with decimals, such as 3.0 or 99.9, although the app
 * needs whole numbers.
 */
export const roundedDownNumberSchema = z.pipe(z.number(), z.transform(Math.trunc))

/** Uses the fallback if the value is missing, null or invalid. */
export function createSchemaWithFallback<T extends z.ZodMiniType>(schema: T, fallback: z.output<T>) {
  return z.catch(schema, ({ input }) => {
    const converted = toOtherType(input)
    const result = converted === undefined ? undefined : z.safeParse(schema, converted)
    return (result?.success ? result.data : fallback) as z.core.util.NoUndefined<z.output<T>>
  })
}

/**
 * Converts a text to the number that it contains, and a number to text. Servers sometimes mix up the two. Returns
 * undefined if the value can't be converted without a loss.
 */
function toOtherType(value: unknown): string | number | undefined {
  if (typeof value === 'string') return /^-?\d+(\.\d+)?$/.test(value) ? Number(value) : undefined
  return typeof value === 'number' && (!Number.isInteger(value) || Number.isSafeInteger(value))
    ? String(value)
    : undefined
}

/** Data that doesn't match its schema. The message only names the fields, since their values may be personal. */
export class UnreadableDataError extends Error {
  override readonly name = 'UnreadableData'

  constructor(what: string, places: readonly string[]) {
    super(`${what}: ${places.join(', ') || 'all of it'}`)
  }
}

const reported = new Set<string>()

/** Reports each error only once, even if sixty devices have it. */
function reportOnce(where: string, error: UnreadableDataError): void {
  if (reported.size > 200) reported.clear()
  if (reported.has(error.message)) return
  reported.add(error.message)
  reportError(where, error)
}

/**
 * Parses an object. Converts numbers that arrive as text, and the reverse. Other invalid optional fields count as
 * missing. Undefined if a required field is invalid.
 */
export function parseObjectWithSchema<T extends z.ZodMiniType>(
  schema: T,
  value: unknown,
  name: string,
): { readonly data: z.output<T> } | undefined {
  let rest = value
  const dropped: string[] = []
  let hasConverted = false
  for (;;) {
    const result = z.safeParse(schema, rest)
    const places = result.error?.issues.map(({ path }) => path) ?? []
    if (result.success) {
      if (dropped.length > 0) reportOnce('fields were left out', new UnreadableDataError(name, dropped))
      return result
    }
    if (!hasConverted) {
      hasConverted = true
      rest = withConvertedValues(rest, result.error.issues)
      continue
    }
    const wrong = places.map(path => withoutMissing(rest, path)).filter(path => path.length > 0)
    if (wrong.length < places.length || wrong.length === 0) {
      reportOnce("a record can't be read", new UnreadableDataError(name, places.map(String)))
      return undefined
    }
    rest = structuredClone(rest)
    for (const path of wrong) {
      replace(rest, path, undefined)
      dropped.push(path.join('.'))
    }
  }
}

type Path = readonly PropertyKey[]

/**
 * Returns the path of the value that has to be removed so that the rest can be parsed: usually the path of the
 * invalid value itself. If a required field is missing, returns the path of the object that should contain the field.
 */
function withoutMissing(value: unknown, path: Path): Path {
  for (let length = path.length; length > 0; length--) {
    const part = path.slice(0, length)
    if (valueAt(value, part) !== undefined) return part
  }
  return []
}

/** Converts the numbers and texts that the schema expected to have the other type. */
function withConvertedValues(value: unknown, issues: readonly z.core.$ZodIssue[]): unknown {
  const copy = structuredClone(value)
  for (const issue of issues) {
    const converted = toOtherType(valueAt(value, issue.path))
    const isExpected = issue.code === 'invalid_type' && typeof converted === issue.expected
    if (isExpected) replace(copy, issue.path, converted)
  }
  return copy
}

const valueAt = (value: unknown, path: Path): unknown =>
  path.reduce<unknown>((inner, key) => (inner as Record<PropertyKey, unknown> | undefined)?.[key], value)

function replace(value: unknown, path: Path, replacement: unknown): void {
  const last = path.at(-1)
  const owner = valueAt(value, path.slice(0, -1))
  if (last !== undefined && typeof owner === 'object' && owner !== null) {
    ;(owner as Record<PropertyKey, unknown>)[last] = replacement
  }
}

function readAll<T extends z.ZodMiniType>(schema: T, items: readonly unknown[], name: string): z.output<T>[] {
  return items.flatMap(item => {
    const record = parseObjectWithSchema(schema, item, name)
    return record ? [record.data] : []
  })
}

/** Schema for a list within an object. Invalid elements are left out, and a missing list becomes an empty one. */
export function createLenientListSchema<T extends z.ZodMiniType>(schema: T, name: string) {
  return z.pipe(
    z.nullish(z.array(z.unknown())),
    z.transform(items => readAll(schema, items ?? [], name)),
  )
}

/**
 * Schema for a response that consists of a list. Fails if the list is missing or all elements are invalid: an empty
 * result would look as if the user had no data.
 */
export function createListResponseSchema<T extends z.ZodMiniType>(schema: T, name: string) {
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

/** Like `createListResponseSchema`, but reads a missing list as an empty one. */
export const createOptionalListResponseSchema = <T extends z.ZodMiniType>(schema: T, name: string) =>
  z.pipe(
    z.transform(items => items ?? []),
    createListResponseSchema(schema, name),
  )

/**
 * An enumeration whose members have other names in JSON:
 * `const UserAction = defineServerEnum({ rateInStore: 'LeaveInStore', postpone: 'Postpone' })`.
 */
export function defineServerEnum<const Names extends Readonly<Record<string, string | number>>>(names: Names) {
  type Member = keyof Names & string
  // Accept the server's values and also the names of the enumeration's members, since data stored on the phone
  // contains these names. If a text is both, it's read as the server's value.
  const members = new Map<unknown, Member>([
    ...Object.keys(names).map(member => [member, member as Member] as const),
    ...Object.entries(names).map(([member, wire]) => [wire, member as Member] as const),
  ])
  const fromWire = (wire: unknown) => members.get(wire)
  return {
    members: Object.keys(names) as readonly Member[],
    toWire: (member: Member) => names[member],
    fromWire,
    /** Schema for a member of the enumeration. The result is undefined if the value is missing or unknown. */
    optional: z.pipe(z.optional(z.unknown()), z.transform(fromWire)),
    /** Like `createOptionalSchema`, but returns the fallback for an unknown value. */
    optionalOr: <Fallback extends Member>(fallback: Fallback) =>
      z.pipe(
        z.optional(z.unknown()),
        z.transform(wire => (wire === undefined || wire === null ? undefined : (fromWire(wire) ?? fallback))),
      ),
    /** Like `createOptionalSchema`, but returns the fallback for an unknown or missing value. */
    or: <Fallback extends Member>(fallback: Fallback) =>
      z.pipe(
        z.optional(z.unknown()),
        z.transform(wire => fromWire(wire) ?? fallback),
      ),
  }
}

/**
 * Schema for a required value of a fixed list. If the value is missing or isn't in the list, the whole record is
 * invalid.
 */
export function createRequiredEnumSchema<Member extends string>(kind: {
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
