import { expect, it } from 'vitest'
import * as z from 'zod/mini'
import { reportedErrorStream } from '../kernel/error_reporting'
import {
  createLenientListSchema,
  createListResponseSchema,
  createOptionalSchema,
  createSchemaWithFallback,
  defineServerEnum,
  parseObjectWithSchema,
  roundedDownNumberSchema,
} from './json_schemas'

const Signal = defineServerEnum({ good: 'Good', poor: 'Poor', unknown: 'Unknown' })
const Device = z.object({
  name: z.string(),
  carrier: createOptionalSchema(z.string()),
  bars: createSchemaWithFallback(z.number(), 0),
  signal: Signal.or('unknown'),
  former: Signal.optional,
})

it('omits invalid fields and list items, and reports the items', () => {
  const reported: unknown[] = []
  const watching = reportedErrorStream.subscribe(({ error }) => reported.push(String(error)))
  const devices = z.parse(createLenientListSchema(Device, 'device'), [
    { name: 'Creek', carrier: null, signal: 'Good', bars: 'x' },
    { carrier: 'x' },
    { name: 'Ridge', signal: 'Brilliant', former: 'Poor', bars: 3 },
  ])
  watching.unsubscribe()
  expect(devices).toEqual([
    { name: 'Creek', carrier: undefined, bars: 0, signal: 'good', former: undefined },
    { name: 'Ridge', carrier: undefined, bars: 3, signal: 'unknown', former: 'poor' },
  ])
  expect(reported).toEqual(['UnreadableData: device: name'])
  expect(z.parse(createLenientListSchema(Device, 'device'), undefined)).toEqual([])
  expect(Signal.toWire('good')).toBe('Good')
})

it('reads a field of the wrong type as missing, and reports its name, but not its value', () => {
  const reported: unknown[] = []
  const watching = reportedErrorStream.subscribe(({ error }) => reported.push(String(error)))
  const owner = z.object({ email: z.string(), nick: createOptionalSchema(z.string()) })
  const Camera = z.object({
    id: z.string(),
    maker: createOptionalSchema(z.string()),
    owner: createOptionalSchema(owner),
    zones: createOptionalSchema(z.array(z.number())),
  })
  const json = { id: 'a', maker: true, owner: { email: 'x@y.z', nick: {} }, zones: [1, 'two'] }
  expect(parseObjectWithSchema(Camera, json, 'camera')?.data).toEqual({ id: 'a', owner: { email: 'x@y.z' } })
  expect(parseObjectWithSchema(Camera, { id: 'b', owner: { email: {} } }, 'camera')?.data).toEqual({ id: 'b' })
  expect(parseObjectWithSchema(Camera, { id: [] }, 'camera')).toBeUndefined()
  watching.unsubscribe()
  expect(reported).toEqual([
    'UnreadableData: camera: maker, owner.nick, zones.1, zones',
    'UnreadableData: camera: owner.email, owner',
    'UnreadableData: camera: id',
  ])
})

it('converts numbers that arrive as text, and the reverse', () => {
  const Feeder = z.object({
    id: z.string(),
    level: roundedDownNumberSchema,
    programs: createSchemaWithFallback(z.number(), 0),
    place: createOptionalSchema(z.object({ lat: z.number() })),
  })
  const parse = (value: object) => parseObjectWithSchema(Feeder, value, 'feeder')?.data
  const expected = { id: '860000000000001', level: 80, programs: 3, place: { lat: -34.5 } }
  expect(parse({ id: 860000000000001, level: '80.5', programs: '3', place: { lat: '-34.5' } })).toEqual(expected)
  expect(parse({ id: 'a', level: '80%' })).toBeUndefined()
  // A number this large has already lost digits.
  expect(parse({ id: 9e19, level: 80 })).toBeUndefined()
})

it('rejects a missing list, and one without any valid item', () => {
  const schema = createListResponseSchema(Device, 'device')
  expect(z.parse(schema, [])).toEqual([])
  expect(z.parse(schema, [{ name: 'Creek' }, 5])).toHaveLength(1)
  for (const json of [undefined, null, {}, [{ id: 1 }, {}]]) expect(z.safeParse(schema, json).success).toBe(false)
})
