import * as z from 'zod/mini'
import {
  createOptionalSchema,
  createRequiredEnumSchema,
  createSchemaWithFallback,
  defineServerEnum,
  roundedDownNumberSchema,
} from '../json_schemas'

/** Progress of a feeder's calibration. "Fulll" is the server's spelling. */
export const FeederCalibrationState = defineServerEnum({
  notCalibrated: 'NotCalibrated',
  gettingEmptyLevel: 'GettingEmptyLevel',
  gettingFullLevel: 'GettingFulllLevel',
  gettingCustomLevel: 'GettingCustomLevel',
  emptyLevelReceived: 'EmptyLevelReceived',
  customLevelReceived: 'CustomLevelReceived',
  gettingEmptyLevelTimedOut: 'GettingEmptyLevelTimedout',
  gettingFullLevelTimedOut: 'GettingFullLevelTimedout',
  gettingCustomLevelTimedOut: 'GettingCustomLevelTimedout',
  gettingEmptyFailed: 'GettingEmptyFailed',
  gettingFullLevelFailed: 'GettingFullLevelFailed',
  gettingCustomLevelFailed: 'GettingCustomLevelFailed',
  calibrated: 'Calibrated',
  gettingFullLevelIncorrectLevels: 'GettingFullLevelIncorrectLevels',
  gettingFullLevelInsufficientDistance: 'GettingFullLevelInsufficientDistance',
})
export type FeederCalibrationState = (typeof FeederCalibrationState.members)[number]

/** Why a feeder measures its feed level. */
const FeederCalibrationType = defineServerEnum({
  fromCalibration: 'CalibrateFromEmptyLevel',
  fromCalibrationCustomLevel: 'CalibrateFromCustomLevel',
  fromRecalibration: 'RecalibrationFromEmptyLevel',
  fromRecalibrationNonEmptyLevel: 'RecalibrationNonEmptyHopper',
  fromFillHopper: 'FillHopper',
})
type FeederCalibrationType = (typeof FeederCalibrationType.members)[number]

export const FeederCalibrationStateModel = z.object({
  state: createRequiredEnumSchema(FeederCalibrationState),
  type: FeederCalibrationType.optional,
  /** Time of the last report, which distinguishes a new measurement from an old one with the same result. */
  updatedOn: createOptionalSchema(z.string()),
  /** In pounds; 0 until the user has entered it. */
  hopperSize: createSchemaWithFallback(roundedDownNumberSchema, 0),
})
export type FeederCalibrationStateModel = Readonly<z.infer<typeof FeederCalibrationStateModel>>

const measuring: readonly FeederCalibrationState[] = ['gettingEmptyLevel', 'gettingFullLevel', 'gettingCustomLevel']
const ofFirstTime: readonly (FeederCalibrationType | undefined)[] = [
  undefined,
  'fromCalibration',
  'fromCalibrationCustomLevel',
]

export const isMeasuring = ({ state }: Pick<FeederCalibrationStateModel, 'state'>): boolean => measuring.includes(state)

/** Whether no measurement has taken place between these two responses. */
export const isFeederCalibrationUnchanged = (
  one: FeederCalibrationStateModel,
  other: FeederCalibrationStateModel,
): boolean => one.state === other.state && one.updatedOn === other.updatedOn

/** Whether the feeder is being calibrated for the first time. */
export const isCalibrating = (calibration: FeederCalibrationStateModel): boolean =>
  isMeasuring(calibration) && ofFirstTime.includes(calibration.type)
