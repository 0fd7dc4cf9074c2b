import { renderSVG } from 'uqr'
import { type Family, forUsers, ok, ownState, Refusal, type Reply, type UserCall } from '../family'
import { type Device, isOwnedBy } from '../world/device'
import { newSettings } from '../world/device_settings'
import { modelOf } from '../world/models'
import { type NewDevice, newDevices, unpack } from '../world/new_devices'
import { settingsOf } from './device_settings'

interface Sent {
  readonly originalDeviceIdentifier: string
  readonly physicalDeviceIdentifier: string
  readonly deviceName: string
  readonly replacementPhysicalDeviceIdentifier?: string
  readonly timezone?: string
  readonly location: { readonly latitude: number; readonly longitude: number }
  readonly deviceSettings?: { readonly settings: Readonly<Record<string, unknown>>; readonly timestamp: number }
  readonly carrier?: string
}

/** What was accepted, for journeys that lose answers. */
const accepted = ownState(() => ({ activations: [] as Sent[], starts: [] as Sent[] }))

const firstId = 33_000

function boxOf(imei: string | undefined): NewDevice {
  const box = newDevices.find(each => each.imei === imei)
  if (!box) throw new Refusal(404, 'DeviceDoesNotExist')
  return box
}

/** By its code or a device that somebody has already. */
function typeOf(call: UserCall) {
  const { imei = '' } = call.values
  const known = call.cloud.world.devices.find(device => device.imei === imei)
  const box = known ? { code: known.model.code, isDualSim: known.setup?.isDualSim, refusal: undefined } : boxOf(imei)
  const { code, isDualSim = false, refusal } = box
  if (refusal?.at === 'type') throw new Refusal(400, refusal.code)
  const { category, typeName } = modelOf(code)
  return { type: { category, deviceTypeName: typeName, isAllInOneSim: !isDualSim, model: code }, isDualSim }
}

function activate(call: UserCall): Reply {
  const { cloud, user } = call
  const { world } = cloud
  const sent = call.body as Sent
  const known = world.devices.find(({ key }) => key === sent.physicalDeviceIdentifier)
  if (known && !isOwnedBy(known, user)) throw new Refusal(409, 'DeviceAlreadyExists')
  if (known?.setup?.sim === 'Activation') throw new Refusal(409, 'SimStateChangeInProgress')
  if (known?.setup?.sim === 'Activated' && (sent.carrier ?? known.setup.carrier) === known.setup.carrier)
    throw new Refusal(409, 'DeviceAlreadyAdded')
  const box = newDevices.find(({ imei }) => imei === sent.originalDeviceIdentifier)
  if (!known) {
    const { refusal } = boxOf(sent.originalDeviceIdentifier)
    if (refusal?.at === 'activate') throw new Refusal(409, refusal.code)
  }
  accepted(call).activations.push(sent)
  const device = known ?? unpack(boxOf(box?.imei), sent.deviceName, user, firstId + world.devices.length)
  const lifecycle = device.traits.has('not activated') ? 'Idle' : (device.setup?.lifecycle ?? 'Active')
  const setup = { sim: 'Activation', lifecycle, carrier: sent.carrier ?? 'Att' } as const
  device.setup = { ...setup, isDualSim: device.setup?.isDualSim ?? false }
  if (!known) {
    Object.assign(device, sent.location, { timezone: sent.timezone ?? 'US/Central', rotateAngle: undefined })
    world.devices.unshift(device)
  }
  const oldKey = sent.replacementPhysicalDeviceIdentifier
  if (oldKey) {
    const flags = { isSettingsTransferred: null, isLocationTransferred: null }
    device.replacement = { id: device.id, oldKey, status: 'OnboardingInProgress', ...flags }
  }
  cloud.later(() => {
    if (device.setup) device.setup.sim = box?.fails === 'SIM' ? 'ActivationFailed' : 'Activated'
  }, 4)
  return ok({})
}

function start(call: UserCall): Reply {
  const sent = call.body as Sent
  const device = call.cloud.world.devices.find(({ key }) => key === sent.physicalDeviceIdentifier)
  if (!device || !isOwnedBy(device, call.user)) throw new Refusal(404, 'DeviceNotAvailable')
  const box = newDevices.find(({ imei }) => imei === device.imei)
  if (box?.refusal?.at === 'start') throw new Refusal(400, box.refusal.code)
  if (device.setup?.lifecycle === 'Onboarding') throw new Refusal(409, 'DeviceIsAlreadyAwaited')
  if (!device.setup || device.setup.lifecycle === 'Active') throw new Refusal(409, 'DeviceAlreadyAdded')
  accepted(call).starts.push(sent)
  device.setup.lifecycle = 'Onboarding'
  call.cloud.later(() => register(call, device, box, sent), 6)
  return ok({})
}

/** Somebody has switched it on. */
function register(call: UserCall, device: Device, box: NewDevice | undefined, { deviceSettings }: Sent): void {
  if (!device.setup) return
  device.setup.lifecycle = box?.fails === 'contact' ? 'TimeoutOnboarding' : 'Active'
  if (device.setup.lifecycle !== 'Active') return
  const first = newSettings(device)
  const { sdFormatRequired, ...settings } = deviceSettings?.settings ?? {}
  const appliedAt = deviceSettings?.timestamp ?? Date.now()
  Object.assign(settingsOf(call, device), first, { applied: { ...first.applied, ...settings }, appliedAt })
  if (sdFormatRequired) device.sdCardFreeSpace = 100
  device.lastSyncAt = Date.now()
  if (device.replacement) Object.assign(device.replacement, { status: 'OnboardingCompleted', onboardedAt: Date.now() })
}

const control: Family = {
  'GET /control/onboarding': call => ok(accepted(call)),
  /** For a phone that is held before the screen. */
  'GET /new-devices': () => {
    const figures = newDevices.map(
      ({ imei, about }) => `<figure>${renderSVG(imei)}<figcaption>${imei}<br>${about}</figcaption></figure>`,
    )
    const style = 'body{font:16px sans-serif;background:#fff}figure{display:inline-block;width:240px;margin:32px}'
    const page = `<!doctype html><meta charset="utf-8"><title>New devices</title><style>${style}</style>${figures.join('')}`
    return { status: 200, body: Buffer.from(page), headers: { 'Content-Type': 'text/html' } }
  },
}

/** Devices that are added, and those whose place they take. */
export default {
  ...control,
  ...forUsers({
    'GET /api/v1/device-management/device/:imei/type': call => ok(typeOf(call)),
    'GET /api/v2/device-management/device/:imei/type': call => {
      const { type, isDualSim } = typeOf(call)
      const { imei } = call.values
      const sim = (carrier: string, at: number) => ({
        imei,
        iccid: `8901${imei}${at}`,
        carrier,
        status: 'Deactivated',
        isInUse: at === 0,
      })
      return ok({ type, isDualSim, simCards: [sim('Att', 0), ...(isDualSim ? [sim('Verizon', 1)] : [])] })
    },
    'POST /api/v1/:category/onboard/activate': activate,
    'POST /api/v1/:category/onboard/start': start,
  }),
} satisfies Family
