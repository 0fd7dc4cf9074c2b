import * as z from 'zod/mini'
import { wireEnum } from '../json'

/** What has changed on a device and may deserve the user's attention. */
export const ChangedEvent = wireEnum({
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

/** With one of these a camera can't store its photos any more. */
export const storageTroubles: readonly ChangedEvent[] = ['sdCardNotMounted', 'sdCardNotWritable', 'sdCurrupt']

/**
 * How long an event stays: `persistent` as long as the device is in that state, `oneTime` until the user has seen it.
 * `hidden` is what the user never wants to see again.
 */
export const ChangedType = wireEnum({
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

/** The events that one device reports at present, as far as this version of the app knows them. */
export const ActiveChangedEventModel = z.object({
  physicalDeviceIdentifier: z.string(),
  events: z.pipe(
    z.array(z.unknown()),
    z.transform(wires => wires.flatMap(wire => ChangedEvent.fromWire(wire) ?? [])),
  ),
})
export type ActiveChangedEventModel = z.infer<typeof ActiveChangedEventModel>
