import { expect, it } from 'vitest'
import { WaysBack } from './ways_back'

it('returns to the view before the first of several devices', () => {
  const ways = new WaysBack<string>()
  ways.note('card', 'home')
  ways.note('card', 'first device')
  expect([ways.take('card'), ways.take('card')]).toEqual(['home', undefined])
})

it('returns to the first view only when the later reason has ended, too', () => {
  const ways = new WaysBack<string>()
  ways.note('rain', 'home')
  ways.note('card', 'whole state')
  expect([ways.take('rain'), ways.take('card')]).toEqual([undefined, 'home'])
})

it('returns no view after the user has moved the map', () => {
  const ways = new WaysBack<string>()
  ways.note('rain', 'home')
  ways.forget()
  expect(ways.take('rain')).toBeUndefined()
})
