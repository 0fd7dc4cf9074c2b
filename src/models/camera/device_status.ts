import * as z from 'zod/mini'
import { listOf, optional, whole, wireEnum, withDefault } from '../json'
import type { DeviceType } from './device_kind'
import { CameraDeviceStateModel } from './on_demand'

export const SignalStrength = wireEnum({
  unknown: 'unknown',
  notAvailable: 'NotAvailable',
  poor: 'Poor',
  fair: 'Fair',
  good: 'Good',
  excellent: 'Excellent',
})
export type SignalStrength = (typeof SignalStrength.members)[number]

export const BatteryLevel = wireEnum({
  unknown: 'unknown',
  level5: 'Level_5',
  level15: 'Level_15',
  level25: 'Level_25',
  level45: 'Level_45',
  level55: 'Level_55',
  level75: 'Level_75',
})
export type BatteryLevel = (typeof BatteryLevel.members)[number]

export const ExternalBatteryLevel = wireEnum({
  reserved: 'Reserved',
  bar0: 'Bar_0',
  bar1: 'Bar_1',
  bar2: 'Bar_2',
  bar3: 'Bar_3',
  bar4: 'Bar_4',
})
export type ExternalBatteryLevel = (typeof ExternalBatteryLevel.members)[number]

const FeederErrors = wireEnum({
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
  physicalDeviceIdentifier: optional(z.string()),
  /** In seconds or milliseconds. Convert it with `unixMs`. */
  lastSyncDateUnixTime: optional(whole),
  firmwareVersion: optional(z.string()),
  signalStrength: SignalStrength.or('unknown'),
  batteryLevelBar: BatteryLevel.or('unknown'),
}
const externalBattery = {
  externalBatteryLevel: optional(whole),
  externalBatteryLevelBar: ExternalBatteryLevel.optional,
}

/** Status of a camera at its last sync. */
export const CameraStatusModel = z.object({
  kind: kind('camera'),
  ...common,
  batteryLevel: optional(whole),
  ...externalBattery,
  sdCardCountOfImages: optional(whole),
  /** Free space of the memory card in percent. */
  sdCardFreeSpace: optional(whole),
  sdCardCountOfVideos: optional(whole),
  deviceState: optional(CameraDeviceStateModel),
})
export type CameraStatusModel = z.infer<typeof CameraStatusModel>

export const weatherReadings = {
  summary: optional(z.string()),
  temperature: optional(z.number()),
  temperatureHigh: optional(z.number()),
  temperatureLow: optional(z.number()),
  humidity: optional(z.number()),
  light: optional(whole),
  uvi: optional(z.number()),
  avgWindSpeed: optional(z.number()),
  gustWindSpeed: optional(z.number()),
  /** Direction that the wind comes from, in degrees. */
  windDirection: optional(z.number()),
  rainFall: optional(z.number()),
  cloudCoverage: optional(z.number()),
  moonPhase: optional(z.string()),
}

/** Latest measurements of a weather station. */
export const RwsStatusModel = z.object({
  kind: kind('weatherStation'),
  ...common,
  ...externalBattery,
  ...weatherReadings,
  icon: optional(z.string()),
  /** Air pressure in hPa. */
  pressure: optional(whole),
  pressureTendency: optional(z.string()),
  createdDate: optional(z.string()),
})
export type RwsStatusModel = z.infer<typeof RwsStatusModel>

export const FeederStatusModel = z.object({
  kind: kind('feeder'),
  ...common,
  batteryLevel: optional(whole),
  deviceId: whole,
  meterBatteryLevel: whole,
  /** Battery of the sensor that measures the feed. */
  meterBatteryBar: BatteryLevel.optional,
  errors: z.pipe(
    z.nullish(z.array(z.unknown())),
    z.transform(wires => (wires ?? []).map(wire => FeederErrors.fromWire(wire) ?? 'unknown')),
  ),
  rawErrors: optional(whole),
  /** How full the feeder's hopper is, in percent. */
  feedLevel: optional(whole),
  isCalibrated: withDefault(z.boolean(), false),
  isConnected: withDefault(z.boolean(), true),
})
export type FeederStatusModel = z.infer<typeof FeederStatusModel>

export type DeviceStatusModel = CameraStatusModel | RwsStatusModel | FeederStatusModel

export const DeviceStatusesModel = z.object({
  cameraStatuses: listOf(CameraStatusModel, 'camera status'),
  pwsStatuses: listOf(RwsStatusModel, 'weather station status'),
})
export type DeviceStatusesModel = z.infer<typeof DeviceStatusesModel>

export function statusOf(statuses: DeviceStatusesModel, physicalDeviceIdentifier: string) {
  const isMeant = (status: DeviceStatusModel) => status.physicalDeviceIdentifier === physicalDeviceIdentifier
  return statuses.cameraStatuses.find(isMeant) ?? statuses.pwsStatuses.find(isMeant)
}
