import * as z from 'zod/mini'
import { optional, requiredMember, whole, wireEnum, withDefault } from '../json'

/** How far a feeder has come with learning to measure its feed. One word has a letter too many: it is the cloud's own. */
export const FeederCalibrationState = wireEnum({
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

/** What the feeder measures for. */
export const FeederCalibrationType = wireEnum({
  fromCalibration: 'CalibrateFromEmptyLevel',
  fromCalibrationCustomLevel: 'CalibrateFromCustomLevel',
  fromRecalibration: 'RecalibrationFromEmptyLevel',
  fromRecalibrationNonEmptyLevel: 'RecalibrationNonEmptyHopper',
  fromFillHopper: 'FillHopper',
})
export type FeederCalibrationType = (typeof FeederCalibrationType.members)[number]

export const FeederCalibrationStateModel = z.object({
  state: requiredMember(FeederCalibrationState),
  type: FeederCalibrationType.optional,
  /** When the cloud last heard of it. Tells a new answer from an old one that says the same. */
  updatedOn: optional(z.string()),
  /** In pounds; 0 until somebody has told it. */
  hopperSize: withDefault(whole, 0),
})
export type FeederCalibrationStateModel = Readonly<z.infer<typeof FeederCalibrationStateModel>>

const measuring: readonly FeederCalibrationState[] = ['gettingEmptyLevel', 'gettingFullLevel', 'gettingCustomLevel']
const ofFirstTime: readonly (FeederCalibrationType | undefined)[] = [
  undefined,
  'fromCalibration',
  'fromCalibrationCustomLevel',
]

export const isMeasuring = ({ state }: Pick<FeederCalibrationStateModel, 'state'>): boolean => measuring.includes(state)

/** Nothing has been measured between these two answers, as far as they tell. */
export const isSameMoment = (one: FeederCalibrationStateModel, other: FeederCalibrationStateModel): boolean =>
  one.state === other.state && one.updatedOn === other.updatedOn

/** The feeder has never known its levels, and is measuring them now. */
export const isCalibrating = (calibration: FeederCalibrationStateModel): boolean =>
  isMeasuring(calibration) && ofFirstTime.includes(calibration.type)
