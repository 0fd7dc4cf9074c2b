import { expect, test } from 'vitest'
import { replacementParts } from './device_replacement'

const done = { isSettingsTransferred: true, isLocationTransferred: true }

test.each([
  ['photos that move', { status: 'mediaTransferInProgress', imageCount: 3 }, [undefined, undefined, undefined]],
  ['photos that didn’t', { status: 'mediaTransferFailed', ...done }, [true, true, false]],
  ['an old device without any', { status: 'subscriptionTransferred', ...done }, [true, true, true]],
  ['photos that are about to', { status: 'subscriptionTransferred', imageCount: 3 }, [undefined, undefined, undefined]],
  ['a place that didn’t come', { status: 'completed', ...done, isLocationTransferred: false }, [true, false, true]],
  ['one that was given up', { status: 'failed', isSettingsTransferred: true }, [true, false, false]],
] as const)('a takeover tells of %s', (_, progress, [settings, location, media]) => {
  expect(replacementParts(progress, true)).toEqual({ settings, location, media })
})
