import * as z from 'zod/mini'
import { defineServerEnum, listSchema, optionalSchema, schemaWithFallback, wholeNumberSchema } from '../json_schemas'
import type { DeviceType } from './device_kind'
import { CameraDeviceStateModel } from './on_demand'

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
 * Adds the type of device to its status. The server doesn't send the type, but has a separate list of statuses for each
 * type.
 */
const kind = <Kind extends DeviceType>(value: Kind) =>
  z.pipe(
    z.optional(z.unknown()),
    z.transform(() => value),
  )

const common = {
  physicalDeviceIdentifier: optionalSchema(z.string()),
  /** In seconds or milliseconds. Convert it with `convertTimestampToMs`. */
  lastSyncDateUnixTime: optionalSchema(wholeNumberSchema),
  firmwareVersion: optionalSchema(z.string()),
  signalStrength: SignalStrength.or('unknown'),
  batteryLevelBar: BatteryLevel.or('unknown'),
}
const externalBattery = {
  externalBatteryLevel: optionalSchema(wholeNumberSchema),
  externalBatteryLevelBar: ExternalBatteryLevel.optional,
}

/** Status of a camera at its last sync. */
export const CameraStatusModel = z.object({
  kind: kind('camera'),
  ...common,
  batteryLevel: optionalSchema(wholeNumberSchema),
  ...externalBattery,
  sdCardCountOfImages: optionalSchema(wholeNumberSchema),
  /** Free space of the memory card in percent. */
  sdCardFreeSpace: optionalSchema(wholeNumberSchema),
  sdCardCountOfVideos: optionalSchema(wholeNumberSchema),
  deviceState: optionalSchema(CameraDeviceStateModel),
})
export type CameraStatusModel = z.infer<typeof CameraStatusModel>

export const weatherReadingSchemas = {
  summary: optionalSchema(z.string()),
  temperature: optionalSchema(z.number()),
  temperatureHigh: optionalSchema(z.number()),
  temperatureLow: optionalSchema(z.number()),
  humidity: optionalSchema(z.number()),
  light: optionalSchema(wholeNumberSchema),
  uvi: optionalSchema(z.number()),
  avgWindSpeed: optionalSchema(z.number()),
  gustWindSpeed: optionalSchema(z.number()),
  /** Direction that the wind comes from, in degrees. */
  windDirection: optionalSchema(z.number()),
  rainFall: optionalSchema(z.number()),
  cloudCoverage: optionalSchema(z.number()),
  moonPhase: optionalSchema(z.string()),
}

/** Latest measurements of a weather station. */
export const RwsStatusModel = z.object({
  kind: kind('weatherStation'),
  ...common,
  ...externalBattery,
  ...weatherReadingSchemas,
  icon: optionalSchema(z.string()),
  /** Air pressure in hPa. */
  pressure: optionalSchema(wholeNumberSchema),
  pressureTendency: optionalSchema(z.string()),
  createdDate: optionalSchema(z.string()),
})
export type RwsStatusModel = z.infer<typeof RwsStatusModel>

export const FeederStatusModel = z.object({
  kind: kind('feeder'),
  ...common,
  batteryLevel: optionalSchema(wholeNumberSchema),
  deviceId: wholeNumberSchema,
  meterBatteryLevel: wholeNumberSchema,
  /** Battery of the sensor that measures the feed. */
  meterBatteryBar: BatteryLevel.optional,
  errors: z.pipe(
    z.nullish(z.array(z.unknown())),
    z.transform(wires => (wires ?? []).map(wire => FeederErrors.fromWire(wire) ?? 'unknown')),
  ),
  rawErrors: optionalSchema(wholeNumberSchema),
  /** How full the feeder's hopper is, in percent. */
  feedLevel: optionalSchema(wholeNumberSchema),
  isCalibrated: schemaWithFallback(z.boolean(), false),
  isConnected: schemaWithFallback(z.boolean(), true),
})
export type FeederStatusModel = z.infer<typeof FeederStatusModel>

export type DeviceStatusModel = CameraStatusModel | RwsStatusModel | FeederStatusModel

export const DeviceStatusesModel = z.object({
  cameraStatuses: listSchema(CameraStatusModel, 'camera status'),
  pwsStatuses: listSchema(RwsStatusModel, 'weather station status'),
})
export type DeviceStatusesModel = z.infer<typeof DeviceStatusesModel>

export function statusOf(statuses: DeviceStatusesModel, physicalDeviceIdentifier: string) {
  const isMeant = (status: DeviceStatusModel) => status.physicalDeviceIdentifier === physicalDeviceIdentifier
  return statuses.cameraStatuses.find(isMeant) ?? statuses.pwsStatuses.find(isMeant)
}
