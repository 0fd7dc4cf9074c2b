import { forUsers, ok, type UserCall } from '../family'
import { feederOf, requireReachable } from './feeders'

/**
 * A simulated measurement of how full the hopper is: the calibration state during the measurement, the state after it,
 * and the resulting feed level.
 */
interface Measurement {
  readonly during: string
  readonly type: string
  readonly after: string
  readonly feedLevel: number
}

function measure(call: UserCall, { during, type, after, feedLevel }: Measurement): void {
  const device = feederOf(call)
  requireReachable(device)
  const { feeder, traits } = device
  const { calibration } = feeder
  const set = (state: string) => Object.assign(calibration, { state, type, updatedAt: Date.now() })
  set(during)
  const startedAt = calibration.updatedAt
  call.cloud.later(() => {
    if (calibration.state !== during || calibration.updatedAt !== startedAt) return
    const result = feeder.nextMeasurings.shift() ?? after
    set(result)
    if (result !== after) return
    feeder.feedLevel = feedLevel
    if (after === 'Calibrated') traits.delete('not calibrated')
  }, 4)
}

export default forUsers({
  'GET /api/v1/feeder/calibration/:device': call => {
    const { calibration, hopperPounds } = feederOf(call).feeder
    const { state, type, updatedAt } = calibration
    return ok({ state, type, updatedOn: new Date(updatedAt).toISOString(), hopperSize: hopperPounds })
  },
  'PATCH /api/v1/feeder/calibration/:device/hopper-size/:pounds': call => {
    feederOf(call).feeder.hopperPounds = Number(call.values.pounds)
    return ok()
  },
  'POST /api/v1/feeder/calibration/:device/empty-level': call => {
    const { feeder, traits } = feederOf(call)
    const type = traits.has('not calibrated') ? 'CalibrateFromEmptyLevel' : 'RecalibrationFromEmptyLevel'
    measure(call, { during: 'GettingEmptyLevel', type, after: 'EmptyLevelReceived', feedLevel: 0 })
    feeder.hopperPounds = Number(call.query.get('size')) || feeder.hopperPounds
    return ok()
  },
  'POST /api/v1/feeder/calibration/:device/full-level': call => {
    const type = feederOf(call).feeder.calibration.type ?? 'CalibrateFromEmptyLevel'
    measure(call, { during: 'GettingFulllLevel', type, after: 'Calibrated', feedLevel: 100 })
    return ok()
  },
  'POST /api/v1/feeder/calibration/:device/recalibrate-not-empty': call => {
    const type = 'RecalibrationNonEmptyHopper'
    measure(call, { during: 'GettingFulllLevel', type, after: 'Calibrated', feedLevel: 100 })
    return ok()
  },
  'POST /api/v1/feeder/calibration/:device/fill-hopper': call => {
    measure(call, { during: 'GettingFulllLevel', type: 'FillHopper', after: 'Calibrated', feedLevel: 100 })
    return ok()
  },
  'POST /api/v1/feeder/calibration/:device/cancel': call => {
    const { feeder, traits } = feederOf(call)
    const state = traits.has('not calibrated') ? 'NotCalibrated' : 'Calibrated'
    Object.assign(feeder.calibration, { state, updatedAt: Date.now() })
    return ok()
  },
})
