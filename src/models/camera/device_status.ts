import * as z from 'zod/mini'
import {
  createLenientListSchema,
  createOptionalSchema,
  createSchemaWithFallback,
  defineServerEnum,
  roundedDownNumberSchema,
} from '../json_schemas'
import { CameraDeviceStateModel } from './current_camera_activity'
import type { DeviceType } from './device_kind'

export const SignalStrength = defineServerEnum({
  unknown: 'unknown',
  notAvailable: 'NotAvailable',
  poor: 'Poor',
  fair: 'Fair',
  good: 'Good',
  excellent: 'Excellent',
})
export type SignalStrength = (typeof SignalStrength.members)[number]

export const BatteryLevel = defineServerEnum({
  unknown: 'unknown',
  level5: 'Level_5',
  level15: 'Level_15',
  level25: 'Level_25',
  level45: 'Level_45',
  level55: 'Level_55',
  level75: 'Level_75',
})
export type BatteryLevel = (typeof BatteryLevel.members)[number]

export const ExternalBatteryLevel = defineServerEnum({
  reserved: 'Reserved',
  bar0: 'Bar_0',
  bar1: 'Bar_1',
  bar2: 'Bar_2',
  bar3: 'Bar_3',
  bar4: 'Bar_4',
})
export type ExternalBatteryLevel = (typeof ExternalBatteryLevel.members)[number]

const FeederErrors = defineServerEnum({
  noError: 'NoError',
  clog: 'MotorJam',
  shortCircuit: 'ShortCircuit',
  sensorError: 'SensorError',
  meterMountingError: 'MeterMountingError',
  cannotReadSim: 'CannotReadSim',
  cannotConnectToServer: 'CannotConnectToServer',
  cannotRegisterToNetwork: 'CannotRegisterToNetwork',
  communicationError: 'CommunicationError',
  meterRangingFailure: 'MeterRangingFailure',
  noMotorDetected: 'NoMotorDetected',
  cannotFota: 'CannotFota',
  unknown: 'Unknown',
})

/**
 * Adds the device type to a status. The server doesn't send it, but has a separate list of statuses for each device
 * type.
 */
const kind = <Kind extends DeviceType>(value: Kind) =>
  z.pipe(
    z.optional(z.unknown()),
    z.transform(() => value),
  )

const common = {
  physicalDeviceIdentifier: createOptionalSchema(z.string()),
  /** In seconds or milliseconds. Convert it with `convertTimestampToMs`. */
  lastSyncDateUnixTime: createOptionalSchema(roundedDownNumberSchema),
  firmwareVersion: createOptionalSchema(z.string()),
  signalStrength: SignalStrength.or('unknown'),
  batteryLevelBar: BatteryLevel.or('unknown'),
}
const externalBattery = {
  externalBatteryLevel: createOptionalSchema(roundedDownNumberSchema),
  externalBatteryLevelBar: ExternalBatteryLevel.optional,
}

/** Status of a camera at its last sync. */
export const CameraStatusModel = z.object({
  kind: kind('camera'),
  ...common,
  batteryLevel: createOptionalSchema(roundedDownNumberSchema),
  ...externalBattery,
  sdCardCountOfImages: createOptionalSchema(roundedDownNumberSchema),
  /** Free space of the memory card in percent. */
  sdCardFreeSpace: createOptionalSchema(roundedDownNumberSchema),
  sdCardCountOfVideos: createOptionalSchema(roundedDownNumberSchema),
  deviceState: createOptionalSchema(CameraDeviceStateModel),
})
export type CameraStatusModel = z.infer<typeof CameraStatusModel>

export const weatherReadingSchemas = {
  summary: createOptionalSchema(z.string()),
  temperature: createOptionalSchema(z.number()),
  temperatureHigh: createOptionalSchema(z.number()),
  temperatureLow: createOptionalSchema(z.number()),
  humidity: createOptionalSchema(z.number()),
  light: createOptionalSchema(roundedDownNumberSchema),
  uvi: createOptionalSchema(z.number()),
  avgWindSpeed: createOptionalSchema(z.number()),
  gustWindSpeed: createOptionalSchema(z.number()),
  /** Direction that the wind comes from, in degrees. */
  windDirection: createOptionalSchema(z.number()),
  rainFall: createOptionalSchema(z.number()),
  cloudCoverage: createOptionalSchema(z.number()),
  moonPhase: createOptionalSchema(z.string()),
}

/** Latest measurements of a weather station. */
export const RwsStatusModel = z.object({
  kind: kind('weatherStation'),
  ...common,
  ...externalBattery,
  ...weatherReadingSchemas,
  icon: createOptionalSchema(z.string()),
  /** Air pressure in hPa. */
  pressure: createOptionalSchema(roundedDownNumberSchema),
  pressureTendency: createOptionalSchema(z.string()),
  createdDate: createOptionalSchema(z.string()),
})
export type RwsStatusModel = z.infer<typeof RwsStatusModel>

export const FeederStatusModel = z.object({
  kind: kind('feeder'),
  ...common,
  batteryLevel: createOptionalSchema(roundedDownNumberSchema),
  deviceId: roundedDownNumberSchema,
  meterBatteryLevel: createOptionalSchema(roundedDownNumberSchema),
  /** Battery of the sensor that measures the feed. */
  meterBatteryBar: BatteryLevel.optional,
  errors: z.pipe(
    z.nullish(z.array(z.unknown())),
    z.transform(wires => (wires ?? []).map(wire => FeederErrors.fromWire(wire) ?? 'unknown')),
  ),
  rawErrors: createOptionalSchema(roundedDownNumberSchema),
  /** How full the feeder's hopper is, in percent. */
  feedLevel: createOptionalSchema(roundedDownNumberSchema),
  isCalibrated: createSchemaWithFallback(z.boolean(), false),
  isConnected: createSchemaWithFallback(z.boolean(), true),
})
export type FeederStatusModel = z.infer<typeof FeederStatusModel>

export type DeviceStatusModel = CameraStatusModel | RwsStatusModel | FeederStatusModel

export const DeviceStatusesModel = z.object({
  cameraStatuses: createLenientListSchema(CameraStatusModel, 'camera status'),
  pwsStatuses: createLenientListSchema(RwsStatusModel, 'weather station status'),
})
export type DeviceStatusesModel = z.infer<typeof DeviceStatusesModel>

export function statusOf(statuses: DeviceStatusesModel, physicalDeviceIdentifier: string) {
  const isMeant = (status: DeviceStatusModel) => status.physicalDeviceIdentifier === physicalDeviceIdentifier
  return statuses.cameraStatuses.find(isMeant) ?? statuses.pwsStatuses.find(isMeant)
}
