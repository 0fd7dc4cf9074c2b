import { expect, test } from 'vitest'
import { getDeviceReplacementProgress, hasDeviceReplacementEnded } from './device_replacement'

const done = { isSettingsTransferred: true, isLocationTransferred: true }

test.each([
  [
    'a transfer of photos in progress',
    { status: 'mediaTransferInProgress', imageCount: 3 },
    [undefined, undefined, undefined],
  ],
  ['a failed transfer of photos', { status: 'mediaTransferFailed', ...done }, [true, true, false]],
  ['an old device without photos', { status: 'subscriptionTransferred', ...done }, [true, true, true]],
  [
    'a transfer of photos that hasn’t started',
    { status: 'subscriptionTransferred', imageCount: 3 },
    [undefined, undefined, undefined],
  ],
  [
    'a location that wasn’t transferred',
    { status: 'completed', ...done, isLocationTransferred: false },
    [true, false, true],
  ],
  ['a failed replacement', { status: 'failed', isSettingsTransferred: true }, [true, false, false]],
  ['a canceled replacement', { status: 'canceled' }, [false, false, false]],
] as const)('returns the progress of %s', (_, progress, [settings, location, media]) => {
  expect(getDeviceReplacementProgress(progress, true)).toEqual({ settings, location, media })
  expect(hasDeviceReplacementEnded(progress)).toBe(media !== undefined)
})
