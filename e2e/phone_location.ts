import type { Page } from '@playwright/test'

declare global {
  /** Ends the start of GPS that `simulateGpsStart` simulates. */
  var makeGpsReady: (() => void) | undefined
}

/**
 * Simulates a phone whose GPS isn't ready yet. Until `finishGpsStart`, it only knows the nearest cell tower, 890 m north
 * of its location. Call this before the app opens.
 */
export const simulateGpsStart = (page: Page, location: { readonly latitude: number; readonly longitude: number }) =>
  page.addInitScript(exact => {
    const watches = new Map<number, PositionCallback>()
    let position = { coords: { ...exact, latitude: exact.latitude + 0.008, accuracy: 1400 } } as GeolocationPosition
    let lastId = 0
    const getCurrentPosition = (report: PositionCallback) => void setTimeout(() => report(position))
    const watchPosition = (report: PositionCallback) => {
      watches.set(++lastId, report)
      getCurrentPosition(report)
      return lastId
    }
    const clearWatch = (id: number) => void watches.delete(id)
    Object.defineProperty(navigator, 'geolocation', { value: { getCurrentPosition, watchPosition, clearWatch } })
    globalThis.makeGpsReady = () => {
      position = { coords: { ...exact, accuracy: 5 } } as GeolocationPosition
      for (const report of watches.values()) report(position)
    }
  }, location)

export const finishGpsStart = (page: Page) => page.evaluate(() => globalThis.makeGpsReady?.())
