import { expect, it } from 'vitest'
import * as z from 'zod/mini'
import { faults } from '../kernel/faults'
import { listOf, optional, wireEnum, withDefault } from './json'

const Signal = wireEnum({ good: 'Good', poor: 'Poor', unknown: 'Unknown' })
const Device = z.object({
  name: z.string(),
  carrier: optional(z.string()),
  bars: withDefault(z.number(), 0),
  signal: Signal.or('unknown'),
  former: Signal.optional,
})

it('reads what it can and leaves out a member that makes no sense', () => {
  const reported: unknown[] = []
  const watching = faults.subscribe(fault => reported.push(fault.where))
  const devices = z.parse(listOf(Device, 'device'), [
    { name: 'Creek', carrier: null, signal: 'Good', bars: 'x' },
    { carrier: 'x' },
    { name: 'Ridge', signal: 'Brilliant', former: 'Poor', bars: 3 },
  ])
  watching.unsubscribe()
  expect(devices).toEqual([
    { name: 'Creek', carrier: undefined, bars: 0, signal: 'good', former: undefined },
    { name: 'Ridge', carrier: undefined, bars: 3, signal: 'unknown', former: 'poor' },
  ])
  expect(reported).toEqual(["a device that can't be read was left out"])
  expect(z.parse(listOf(Device, 'device'), undefined)).toEqual([])
  expect(Signal.toWire('good')).toBe('Good')
})
