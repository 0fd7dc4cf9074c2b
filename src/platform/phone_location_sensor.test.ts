import { firstValueFrom } from 'rxjs'
import { expect, it, vi } from 'vitest'
import { PhoneLocationSensor } from './phone_location_sensor'

const position = { coords: { latitude: 34, longitude: -94, accuracy: 10 } }

/** A phone that reports `permission`, and allows requests or not. */
function phone(permission: PermissionState | undefined, request: { isAllowed: boolean }) {
  const getCurrentPosition: Geolocation['getCurrentPosition'] = (onSuccess, onError) =>
    request.isAllowed ? onSuccess(position as GeolocationPosition) : onError?.({ code: 1 } as GeolocationPositionError)
  return {
    geolocation: { getCurrentPosition },
    ...(permission && { permissions: { query: async () => ({ state: permission }) } }),
  } as unknown as Navigator
}

it.each([
  { where: 'in a browser', hidesPermission: false, permission: 'granted', expected: [true, true, true] },
  // A browser may only have allowed one request, and would ask again.
  { where: 'in a browser', hidesPermission: false, permission: 'prompt', expected: [false, false, false] },
  { where: 'in an old browser', hidesPermission: false, permission: undefined, expected: [false, true, false] },
  { where: 'in an old web view', hidesPermission: true, permission: undefined, expected: [false, true, false] },
  {
    where: 'on an iPhone or in a web view',
    hidesPermission: true,
    permission: 'prompt',
    expected: [false, true, false],
  },
  {
    where: 'on an iPhone or in a web view',
    hidesPermission: true,
    permission: 'denied',
    expected: [false, false, false],
  },
] as const)(
  'tells $where with the state $permission whether the position is available',
  async ({ hidesPermission, permission, expected }) => {
    const request = { isAllowed: true }
    const sensor = new PhoneLocationSensor(phone(permission, request), hidesPermission)
    const initially = await sensor.isAllowed()
    await sensor.current({ isExact: true })
    const afterSuccess = await sensor.isAllowed()
    request.isAllowed = false
    await expect(sensor.current({ isExact: true })).rejects.toBe('denied')
    expect([initially, afterSuccess, await sensor.isAllowed()]).toEqual(expected)
  },
)

it('returns the position of a running watch, since a phone at rest reports it only once', async () => {
  const report: PositionCallback[] = []
  const getCurrentPosition = vi.fn()
  const watchPosition = (onPosition: PositionCallback) => report.push(onPosition)
  const geolocation = { getCurrentPosition, watchPosition, clearWatch: () => {} }
  const sensor = new PhoneLocationSensor({ geolocation } as unknown as Navigator)
  const map = sensor.watch().subscribe()
  report[0]?.(position as GeolocationPosition)
  const expected = { lat: 34, lon: -94, accuracy: 10 }
  expect(await sensor.current({ isExact: true })).toEqual(expected)
  expect(await firstValueFrom(sensor.watch())).toEqual(expected)
  map.unsubscribe()
  void sensor.current({ isExact: true })
  expect(getCurrentPosition).toHaveBeenCalledOnce()
})
