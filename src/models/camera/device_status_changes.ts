import * as z from 'zod/mini'
import { defineServerEnum } from '../json_schemas'

/** Events of a device that the user may need to know about. */
export const ChangedEvent = defineServerEnum({
  pendingFW: 'PendingFW',
  newFW: 'NewFWForFOTA',
  sdCardFull: 'SdCardAlmostFull',
  sdCard95Full: 'SdCardFull95Percent',
  lowBattery: 'RedOnBattery',
  planLimit: 'AtPlanLimit',
  newPhotos: 'NewPhotos',
  updatedFW: 'UpdatedFW',
  dvrMode: 'DvrMode',
  feedbackRequired: 'FeedbackRequired',
  sharedDevice: 'DeviceShared',
  cardExpired: 'CardNearlyExpired',
  sdFormat: 'SdFormatRequired',
  sdCurrupt: 'SdCardCorrupt',
  sdCardNotWritable: 'SdCardNotWritable',
  sdCardNotMounted: 'SdCardNotMounted',
  odStateChanged: 'ODstateChanged',
  lowFeedLevel: 'LowFeedLevel',
  emptyFeedLevel: 'EmptyFeedLevel',
  feederMotorJam: 'FeederMotorJam',
  feederShortCircuit: 'FeederShortCircuit',
  feederSensorError: 'FeederSensorError',
  feederMeterMountingError: 'FeederMeterMountingError',
  feederMeterRangingFailure: 'FeederMeterRangingFailure',
  feederNoMotorDetected: 'FeederNoMotorDetected',
  feederLowMeterBattery: 'FeederLowMeterBattery',
  aiEnabled: 'AIOptionsEnabled',
})
export type ChangedEvent = (typeof ChangedEvent.members)[number]

export const storageProblemStatusEvents: readonly ChangedEvent[] = [
  'sdCardNotMounted',
  'sdCardNotWritable',
  'sdCurrupt',
]

/**
 * How long an event is shown: `persistent` while the device is in that state, `oneTime` until the user has seen it, and
 * `hidden` never, since the user has dismissed it for good.
 */
export const ChangedType = defineServerEnum({
  persistent: 'Persistent',
  oneTime: 'OneTimeReport',
  hidden: 'Hidden',
})
export type ChangedType = (typeof ChangedType.members)[number]

export const ChangedEventModel = z.object({
  event: ChangedEvent.optional,
  eventType: ChangedType.optional,
})
export type ChangedEventModel = z.infer<typeof ChangedEventModel>

/** Active events of one device. Events that this version of the app doesn't know are left out. */
export const ActiveChangedEventModel = z.object({
  physicalDeviceIdentifier: z.string(),
  events: z.pipe(
    z.array(z.unknown()),
    z.transform(wires => wires.flatMap(wire => ChangedEvent.fromWire(wire) ?? [])),
  ),
})
export type ActiveChangedEventModel = z.infer<typeof ActiveChangedEventModel>
