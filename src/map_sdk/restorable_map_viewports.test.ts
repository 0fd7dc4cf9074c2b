import { expect, it } from 'vitest'
import { RestorableMapViewports } from './restorable_map_viewports'

it('returns to the view before the first of several devices', () => {
  const viewports = new RestorableMapViewports<string>()
  viewports.save('card', 'home')
  viewports.save('card', 'first device')
  expect([viewports.take('card'), viewports.take('card')]).toEqual(['home', undefined])
})

it('returns to the first view only when the later reason has ended, too', () => {
  const viewports = new RestorableMapViewports<string>()
  viewports.save('rain', 'home')
  viewports.save('card', 'whole state')
  expect([viewports.take('rain'), viewports.take('card')]).toEqual([undefined, 'home'])
})

it('returns no view after the user has moved the map', () => {
  const viewports = new RestorableMapViewports<string>()
  viewports.save('rain', 'home')
  viewports.clear()
  expect(viewports.take('rain')).toBeUndefined()
})
