import { beforeEach, expect, it } from 'vitest'
import { isDeepEqual } from '../utils/is_deep_equal'
import { OptimisticList } from './optimistic_list'

interface Device {
  readonly id: string
  readonly name: string
  readonly photos: number
}

const device = (id: string, more: Partial<Device> = {}): Device => ({ id, name: id, photos: 0, ...more })
let list: OptimisticList<Device>

/** Starts a request for the list. Returns a function that delivers the response. */
function ask(...told: Device[]) {
  const answer = list.startRequest()
  return () =>
    answer.replaceAll(
      told.map(({ id }) => id),
      key => told.find(({ id }) => id === key) as Device,
    )
}
const shown = () => list.records.value?.map(({ id, name, photos }) => `${id} ${name} ${photos}`)

beforeEach(() => {
  list = new OptimisticList<Device>(({ id }) => id, isDeepEqual)
  ask(device('a'), device('b'), device('c'))()
})

it('keeps fields that changed while a list was loading, until the next list', () => {
  const arrive = ask(device('a', { name: 'old', photos: 5 }), device('b'), device('c'))
  list.change('a', () => ({ name: 'Creek' }))
  arrive()
  expect(shown()).toEqual(['a Creek 5', 'b b 0', 'c c 0'])
  ask(device('a', { name: 'Ridge' }))()
  expect(shown()).toEqual(['a Ridge 0'])
})

it('keeps items that were added, removed or reordered while a list was loading', () => {
  const arrive = ask(device('a'), device('b', { photos: 1 }), device('c'))
  list.remove('a')
  list.add(device('new'))
  list.order(['c', 'new', 'b'])
  arrive()
  expect(shown()).toEqual(['c c 0', 'new new 0', 'b b 1'])
  ask(device('b'), device('c'))()
  expect(shown()).toEqual(['b b 0', 'c c 0'])
})

it('ignores lists older than the last one, and older fields of single records', () => {
  const first = ask(device('a', { name: 'first' }))
  const one = list.startRequest()
  const second = ask(device('a', { name: 'second' }), device('b'))
  one.put('b', () => device('b', { name: 'alone' }))
  second()
  first()
  one.mergeFields(new Map([['a', { photos: 9 }]]))
  expect(shown()).toEqual(['a second 0', 'b b 0'])

  const whole = ask(device('a'), device('b'))
  list.startRequest().put('b', () => device('b', { photos: 3 }))
  whole()
  expect(shown()).toEqual(['a a 0', 'b b 3'])
})

it('keeps newer fields if the response to an earlier request arrives last', () => {
  const earlier = list.startRequest()
  const later = list.startRequest()
  later.mergeFields(new Map([['a', { photos: 2 }]]))
  earlier.mergeFields(new Map([['a', { name: 'Creek', photos: 1 }]]))
  expect(shown()?.[0]).toBe('a Creek 2')
})

it('merges additional fields, and keeps the identity of unchanged records', () => {
  const answer = list.startRequest()
  const before = list.records.value
  answer.mergeFields(new Map([['a', { photos: 0 }]]))
  expect(list.records.value).toBe(before)
  list.change('b', () => ({ name: 'Ridge' }))
  answer.mergeFields(
    new Map([
      ['b', { name: 'old', photos: 2 }],
      ['gone', { photos: 1 }],
    ]),
  )
  expect(shown()).toEqual(['a a 0', 'b Ridge 2', 'c c 0'])
  expect(list.records.value?.[0]).toBe(before?.[0])
})

it('doesn’t replace loaded records with cached ones', () => {
  list.setCached([device('old')])
  expect(shown()).toHaveLength(3)
  expect(list.change('gone', () => ({ name: '' }))).toBeUndefined()
})
