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
function startListRequest(...devices: Device[]) {
  const request = list.startRequest()
  return () => request.replaceAll(devices)
}
const listedDevices = () => list.records.value?.map(({ id, name, photos }) => `${id} ${name} ${photos}`)

beforeEach(() => {
  list = new OptimisticList<Device>(({ id }) => id, isDeepEqual)
  startListRequest(device('a'), device('b'), device('c'))()
})

it('keeps fields that changed while a list was loading, until the next list', () => {
  const respond = startListRequest(device('a', { name: 'old', photos: 5 }), device('b'), device('c'))
  list.change('a', () => ({ name: 'Creek' }))
  respond()
  expect(listedDevices()).toEqual(['a Creek 5', 'b b 0', 'c c 0'])
  startListRequest(device('a', { name: 'Ridge' }))()
  expect(listedDevices()).toEqual(['a Ridge 0'])
})

it('changes several items at once, and notifies only once', () => {
  const shownNames: string[][] = []
  const watching = list.records.subscribe(items => void shownNames.push(items?.map(({ name }) => name) ?? []))
  const respond = startListRequest(device('a'), device('b'), device('c', { photos: 7 }))
  list.changeAll(['a', 'c', 'gone'], ({ id }) => ({ name: `new ${id}` }))
  expect(shownNames).toEqual([
    ['a', 'b', 'c'],
    ['new a', 'b', 'new c'],
  ])
  respond()
  expect(listedDevices()).toEqual(['a new a 0', 'b b 0', 'c new c 7'])
  watching.unsubscribe()
})

it('keeps items that were added, removed or reordered while a list was loading', () => {
  const respond = startListRequest(device('a'), device('b', { photos: 1 }), device('c'))
  list.remove('a')
  list.add(device('new'))
  list.order(['c', 'new', 'b'])
  respond()
  expect(listedDevices()).toEqual(['c c 0', 'new new 0', 'b b 1'])
  startListRequest(device('b'), device('c'))()
  expect(listedDevices()).toEqual(['b b 0', 'c c 0'])
})

it('ignores lists older than the last one, and older fields of single records', () => {
  const respondToFirst = startListRequest(device('a', { name: 'first' }))
  const singleRequest = list.startRequest()
  const respondToSecond = startListRequest(device('a', { name: 'second', photos: 2 }), device('b'))
  singleRequest.put('b', () => device('b', { name: 'alone' }))
  respondToSecond()
  respondToFirst()
  singleRequest.mergeFields(new Map([['a', { photos: 9 }]]))
  expect(listedDevices()).toEqual(['a second 2', 'b b 0'])

  const respondWithList = startListRequest(device('a'), device('b'))
  list.startRequest().put('b', () => device('b', { photos: 3 }))
  respondWithList()
  expect(listedDevices()).toEqual(['a a 0', 'b b 3'])
})

it('adds details from an earlier request to a later list that lacks them', () => {
  const details = list.startRequest()
  list.change('b', () => ({ name: 'Ridge' }))
  startListRequest(device('a', { name: 'Creek' }), device('b', { name: 'Ridge' }), device('c'))()
  details.mergeFields(
    new Map([
      ['a', { name: 'old', photos: 5 }],
      ['b', { name: 'old' }],
    ]),
  )
  details.put('c', () => device('c', { name: 'old' }))
  details.put('d', () => device('d'))
  details.put('a', undefined)
  expect(listedDevices()).toEqual(['a Creek 5', 'b Ridge 0', 'c c 0'])
})

it('keeps newer fields if the response to an earlier request arrives last', () => {
  const earlier = list.startRequest()
  const later = list.startRequest()
  later.mergeFields(new Map([['a', { photos: 2 }]]))
  earlier.mergeFields(new Map([['a', { name: 'Creek', photos: 1 }]]))
  expect(listedDevices()?.[0]).toBe('a Creek 2')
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
  expect(listedDevices()).toEqual(['a a 0', 'b Ridge 2', 'c c 0'])
  expect(list.records.value?.[0]).toBe(before?.[0])
})

it('doesn’t replace loaded records with cached ones', () => {
  list.setCached([device('old')])
  expect(listedDevices()).toHaveLength(3)
  expect(list.change('gone', () => ({ name: '' }))).toBeUndefined()
})
