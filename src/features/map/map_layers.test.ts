/*
 * Checks the rules for choosing map layers: which month of satellite images is the latest, which
 * layers exclude each other, what remains without a plan and which styles are offered. The
 * functions return new selections, so one result can serve as the starting point of several
 * checks.
 */
import { describe, expect, test } from 'vitest'
import {
  getAvailableMapStyles,
  latestSatelliteMonth,
  removeMapLayersRequiringPlan,
  type SelectedMapLayers,
  updateContourLinesInMapLayers,
  updateStyleInMapLayers,
  updateWeatherOverlaysInMapLayers,
} from './map_layers'

/**
 * Comes from the real clock, because the tested functions reset `month` to the latest one and
 * `toEqual` compares it with `plain`.
 */
const month = latestSatelliteMonth()
const plain: SelectedMapLayers = { style: 'hybrid', month, hasContours: false, weather: [] }

describe('map layers', () => {
  // The limit is the 7th: on March 6 two months are subtracted, on March 7 only one. The last row
  // crosses the turn of the year.
  test.each([
    ['2024-03-06', '2024-01'],
    ['2024-03-07', '2024-02'],
    ['2024-01-03', '2023-11'],
  ])('on %s the latest satellite month is %s', (today, latest) => {
    expect(latestSatelliteMonth(Temporal.PlainDate.from(today)).toString()).toBe(latest)
  })

  test('never combines monthly satellite images with overlays', () => {
    const rainy = updateWeatherOverlaysInMapLayers(
      updateWeatherOverlaysInMapLayers(updateContourLinesInMapLayers(plain, true), 'radar', true),
      'temperature',
      true,
    )
    // Radar was switched on first, but the result follows the order of `weatherOverlayIds`.
    expect(rainy.weather).toEqual(['temperature', 'radar'])
    const monthly = updateStyleInMapLayers(rainy, 'monthlySatellite')
    expect(monthly).toMatchObject({ hasContours: false, weather: [] })
    expect(updateWeatherOverlaysInMapLayers(monthly, 'snow', true)).toMatchObject({
      style: 'satellite',
      weather: ['snow'],
    })
    expect(updateContourLinesInMapLayers(monthly, true)).toMatchObject({ style: 'satellite', hasContours: true })
    // Switching an overlay off causes no conflict, so the style stays.
    expect(updateWeatherOverlaysInMapLayers(monthly, 'snow', false).style).toBe('monthlySatellite')
  })

  test('removes only layers that need a plan when there is none', () => {
    expect(removeMapLayersRequiringPlan({ ...plain, style: 'public', hasContours: true, weather: ['snow'] })).toEqual({
      ...plain,
      style: 'satellite',
    })
    expect(removeMapLayersRequiringPlan({ ...plain, style: 'lidar' }).style).toBe('lidar')
  })

  test('offers land information with a plan and, outside the US, if its feature flag is on', () => {
    const offer = { hasPlan: true, region: 'us', isRegionFeatureOn: () => true, hasMonthlySatellite: true } as const
    // `slice(3)` skips satellite, hybrid and light, which lead every list.
    expect(getAvailableMapStyles(offer).slice(3)).toEqual(['hunting', 'public', 'private', 'monthlySatellite', 'lidar'])
    expect(getAvailableMapStyles({ ...offer, hasPlan: false }).slice(3)).toEqual(['monthlySatellite', 'lidar'])
    // Only the private lands are switched off, so the other two remain, here after the monthly
    // images.
    const isRegionFeatureOn = (key: string) => key !== 'map_private_lands_layer'
    const german = getAvailableMapStyles({ ...offer, region: 'eu', isRegionFeatureOn })
    expect(german.slice(3)).toEqual(['monthlySatellite', 'hunting', 'public', 'lidar'])
  })
})
