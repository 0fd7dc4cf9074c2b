import { forUsers, ok, Refusal, type UserCall } from '../family'
import { batteryBar, type Device, healthOf } from '../world/device'
import { devicesNamed } from './devices'

function feedersNamed(call: UserCall): Device[] {
  const ids = call.query.getAll('deviceId[]')
  const feeders = devicesNamed(call).filter(({ model }) => model.code === '527')
  return ids.length === 0 ? feeders : feeders.filter(({ id }) => ids.includes(String(id)))
}

const toState = ({ id, feeder }: Device) => ({
  deviceId: id,
  state: feeder.state,
  lastFeedStatus: feeder.lastFeedStatus,
  onDemandState: 'Enabled',
})

const toStatus = (device: Device) => ({
  ...healthOf(device),
  deviceId: device.id,
  meterBatteryLevel: 82,
  meterBatteryBar: batteryBar(82),
  errors: device.traits.has('motor jammed') ? ['MotorJam'] : [],
  rawErrors: device.traits.has('motor jammed') ? 1 : 0,
  feedLevel: device.feeder.feedLevel,
  isCalibrated: !device.traits.has('not calibrated'),
  isConnected: device.feeder.state !== 'Disconnected',
})

export default forUsers({
  'GET /api/v1/feeder/state': call => ok(feedersNamed(call).map(toState)),
  'GET /api/v1/feeder/status': call => ok(feedersNamed(call).map(toStatus)),
  'GET /api/v1/feeder/programs': () => ok([]),
  'GET /api/v1/feeder/program/status': () => ok([]),
  'POST /api/v1/feeder/feed': call => {
    const device = feedersNamed(call).find(({ id }) => String(id) === call.query.get('deviceId'))
    if (!device) throw new Refusal(404, 'DeviceDoesNotExist')
    const { feeder, traits } = device
    if (feeder.state === 'Disconnected') throw new Refusal(400, 'ODStateNotSupported')
    feeder.state = 'FeedRequested'
    call.cloud.later(() => {
      feeder.state = 'Feeding'
    })
    call.cloud.later(() => {
      const isFed = !traits.has('motor jammed') && feeder.feedLevel > 0
      feeder.state = 'Connected'
      feeder.lastFeedStatus = isFed ? 'Success' : 'Failed'
      if (isFed) feeder.feedLevel--
    }, 4)
    return ok()
  },
})
