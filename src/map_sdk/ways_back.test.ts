import { expect, it } from 'vitest'
import { WaysBack } from './ways_back'

it('leads back to where the map was before the first of several devices', () => {
  const ways = new WaysBack<string>()
  ways.note('card', 'home')
  ways.note('card', 'first device')
  expect([ways.take('card'), ways.take('card')]).toEqual(['home', undefined])
})

it('leaves a later reason its place, and then leads the whole way back', () => {
  const ways = new WaysBack<string>()
  ways.note('rain', 'home')
  ways.note('card', 'whole state')
  expect([ways.take('rain'), ways.take('card')]).toEqual([undefined, 'home'])
})

it('leads nowhere once the user has moved the map', () => {
  const ways = new WaysBack<string>()
  ways.note('rain', 'home')
  ways.forget()
  expect(ways.take('rain')).toBeUndefined()
})
