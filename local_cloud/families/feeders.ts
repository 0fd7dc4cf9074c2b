import { type Family, forUsers, ok, Refusal, type UserCall } from '../family'
import { batteryBar, type Device, healthOf } from '../world/device'
import { daysLeftOf, dispenseFeed, letDaysPass, updateFeeders, usageOf } from '../world/feeder'
import { isRunning } from '../world/plans'
import { devicesNamed, requireDevice } from './devices'

/** Returns the feeders listed in the request's query string, or all feeders of the user if there is no list. */
export function feedersNamed(call: UserCall): readonly Device[] {
  const ids = call.query.getAll('deviceId[]')
  const feeders = devicesNamed(call).filter(({ model }) => model.code === '527')
  const requested = ids.length === 0 ? feeders : feeders.filter(({ id }) => ids.includes(String(id)))
  return updateFeeders(requested, call.cloud.world.feederPrograms)
}

export function feederOf(call: UserCall, id: string | number | null | undefined = call.values.device): Device {
  const device = requireDevice(call, id)
  if (device.model.code !== '527') throw new Refusal(404, 'DeviceDoesNotExist')
  updateFeeders([device], call.cloud.world.feederPrograms)
  return device
}

const onDemandStates: Readonly<Record<string, string>> = { Off: 'Disabled', OnDemandPending: 'Pending' }

/** Throws a `Refusal` if the feeder can't receive requests now. */
export function requireReachable({ feeder, onDemandState, plan }: Device): void {
  const isUnreachable = feeder.state === 'Disconnected' || onDemandStates[onDemandState] !== undefined
  if (isUnreachable || !isRunning(plan)) throw new Refusal(400, 'ODStateNotSupported')
}

const toState = ({ id, feeder, onDemandState }: Device) => ({
  deviceId: id,
  state: feeder.state,
  lastFeedStatus: feeder.lastFeedStatus,
  onDemandState: onDemandStates[onDemandState] ?? 'Enabled',
})

const toStatus = (device: Device) => {
  const isCalibrated = !device.traits.has('not calibrated')
  return {
    ...healthOf(device),
    deviceId: device.id,
    meterBatteryLevel: 82,
    meterBatteryBar: batteryBar(82),
    errors: device.traits.has('motor jammed') ? ['MotorJam'] : [],
    rawErrors: device.traits.has('motor jammed') ? 1 : 0,
    feedLevel: isCalibrated ? Math.ceil(device.feeder.feedLevel) : null,
    isCalibrated,
    isConnected: device.feeder.state !== 'Disconnected',
  }
}

function feederNamed({ cloud: { world }, values }: Parameters<Family[string]>[0]): Device {
  const device = world.devices.find(({ name }) => name === values.name)
  if (device?.model.code !== '527') throw new Refusal(404, 'DeviceDoesNotExist')
  return device
}

const control: Family = {
  /** Simulates that a number of days has passed for a feeder. */
  'POST /control/feeders/:name/days': call => {
    letDaysPass(feederNamed(call), call.cloud.world.feederPrograms, Number(call.body))
    return ok()
  },
  /**
   * Changes the status of a feeder, as in {"feedLevel": 15, "isJammed": true, "state": "Disconnected"}, and the results
   * of its next feedings and measurements: {"feedings": ["TimedOut"], "measurings": ["GettingEmptyLevelTimedout"]}.
   */
  'PUT /control/feeders/:name': call => {
    const { feeder, traits } = feederNamed(call)
    const { feedLevel, state, isJammed, feedings = [], measurings = [] } = call.body as FeederSwitches
    if (feedLevel !== undefined) feeder.feedLevel = feedLevel
    if (state !== undefined) feeder.state = state
    if (state === 'Connected') traits.delete('no signal')
    if (isJammed) traits.add('motor jammed')
    else if (isJammed === false) traits.delete('motor jammed')
    feeder.nextFeedings.push(...feedings)
    feeder.nextMeasurings.push(...measurings)
    return ok()
  },
}

export interface FeederSwitches {
  readonly feedLevel?: number
  readonly state?: string
  readonly isJammed?: boolean
  readonly feedings?: readonly string[]
  readonly measurings?: readonly string[]
}

export default {
  ...control,
  ...forUsers({
    'GET /api/v1/feeder/state': call => ok(feedersNamed(call).map(toState)),
    'GET /api/v1/feeder/status': call => ok(feedersNamed(call).map(toStatus)),
    'POST /api/v1/feeder/feed': call => {
      const device = feederOf(call, call.query.get('deviceId'))
      requireReachable(device)
      const { feeder } = device
      const [seconds, speed] = [Number(call.query.get('duration')), call.query.get('speed') ?? '']
      feeder.state = 'FeedRequested'
      call.cloud.later(() => {
        feeder.state = 'Feeding'
      })
      call.cloud.later(() => {
        feeder.lastFeedStatus = dispenseFeed(device, seconds, speed, { at: Date.now() })
        device.lastSyncAt = Date.now()
        feeder.state = 'GettingFeedLevel'
      }, 3)
      call.cloud.later(() => {
        feeder.state = 'Connected'
      }, 4)
      return ok()
    },
    'GET /api/v1/feeder/analytics/:device/usage': call => {
      const { query } = call
      return ok({ feedUsages: usageOf(feederOf(call), query.get('range') ?? '', query.get('startDate') ?? '') })
    },
    'GET /api/v1/feeder/analytics/:device/days-left': call => {
      const daysLeft = daysLeftOf(feederOf(call), call.cloud.world.feederPrograms, Date.now())
      if (daysLeft === undefined) throw new Refusal(400, 'FeederProgramTimeSlotDoesntExist')
      return ok({ daysLeft })
    },
  }),
} satisfies Family
