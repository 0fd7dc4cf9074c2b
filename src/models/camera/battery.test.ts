import { expect, it } from 'vitest'
import { hasEnoughBatteryForFirmwareUpdate, hasEnoughBatteryForLiveView } from './battery'
import type { BatteryLevel, ExternalBatteryLevel } from './device_status'

it.each<[BatteryLevel, ExternalBatteryLevel | undefined, boolean, boolean]>([
  ['level45', undefined, true, true],
  ['level25', undefined, false, true],
  ['level25', 'bar3', true, true],
  ['level15', 'bar2', false, true],
  ['level15', 'bar1', false, false],
  ['unknown', undefined, false, false],
])(
  'a battery at %s with an external one at %s is sufficient for an update: %s, for live view: %s',
  (battery, outside, ...enough) => {
    const camera = { battery, externalBatteryLevel: outside }
    expect([hasEnoughBatteryForFirmwareUpdate(camera), hasEnoughBatteryForLiveView(camera)]).toEqual(enough)
  },
)
