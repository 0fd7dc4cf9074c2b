import { expect, it } from 'vitest'
import { RestorableMapViewports } from './restorable_map_viewports'

it('returns to the view before the first of several devices', () => {
  const ways = new RestorableMapViewports<string>()
  ways.save('card', 'home')
  ways.save('card', 'first device')
  expect([ways.take('card'), ways.take('card')]).toEqual(['home', undefined])
})

it('returns to the first view only when the later reason has ended, too', () => {
  const ways = new RestorableMapViewports<string>()
  ways.save('rain', 'home')
  ways.save('card', 'whole state')
  expect([ways.take('rain'), ways.take('card')]).toEqual([undefined, 'home'])
})

it('returns no view after the user has moved the map', () => {
  const ways = new RestorableMapViewports<string>()
  ways.save('rain', 'home')
  ways.clear()
  expect(ways.take('rain')).toBeUndefined()
})
