import { forUsers, ok, type UserCall } from '../family'
import { feederOf, mustListen } from './feeders'

/** How a feeder's measuring ends, and how full it is then. */
interface Measuring {
  readonly during: string
  readonly type: string
  readonly end: string
  readonly feedLevel: number
}

function measure(call: UserCall, { during, type, end, feedLevel }: Measuring): void {
  const device = feederOf(call)
  mustListen(device)
  const { feeder, traits } = device
  const { calibration } = feeder
  const set = (state: string) => Object.assign(calibration, { state, type, updatedAt: Date.now() })
  set(during)
  const startedAt = calibration.updatedAt
  call.cloud.later(() => {
    if (calibration.state !== during || calibration.updatedAt !== startedAt) return
    const told = feeder.nextMeasurings.shift() ?? end
    set(told)
    if (told !== end) return
    feeder.feedLevel = feedLevel
    if (end === 'Calibrated') traits.delete('not calibrated')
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
    measure(call, { during: 'GettingEmptyLevel', type, end: 'EmptyLevelReceived', feedLevel: 0 })
    feeder.hopperPounds = Number(call.query.get('size')) || feeder.hopperPounds
    return ok()
  },
  'POST /api/v1/feeder/calibration/:device/full-level': call => {
    const type = feederOf(call).feeder.calibration.type ?? 'CalibrateFromEmptyLevel'
    measure(call, { during: 'GettingFulllLevel', type, end: 'Calibrated', feedLevel: 100 })
    return ok()
  },
  'POST /api/v1/feeder/calibration/:device/recalibrate-not-empty': call => {
    const type = 'RecalibrationNonEmptyHopper'
    measure(call, { during: 'GettingFulllLevel', type, end: 'Calibrated', feedLevel: 100 })
    return ok()
  },
  'POST /api/v1/feeder/calibration/:device/fill-hopper': call => {
    measure(call, { during: 'GettingFulllLevel', type: 'FillHopper', end: 'Calibrated', feedLevel: 100 })
    return ok()
  },
  'POST /api/v1/feeder/calibration/:device/cancel': call => {
    const { feeder, traits } = feederOf(call)
    const state = traits.has('not calibrated') ? 'NotCalibrated' : 'Calibrated'
    Object.assign(feeder.calibration, { state, updatedAt: Date.now() })
    return ok()
  },
})
