import { renderSVG } from 'uqr'
import { type Family, forUsers, ok, ownState, Refusal, type Reply, type UserCall } from '../family'
import { type Device, isOwnedBy } from '../world/device'
import { newSettings } from '../world/device_settings'
import { modelOf } from '../world/models'
import { type NewDevice, newDevices, registerNewDevice } from '../world/new_devices'
import { settingsOf } from './device_settings'

interface SetupRequest {
  readonly originalDeviceIdentifier: string
  readonly physicalDeviceIdentifier: string
  readonly deviceName: string
  readonly replacementPhysicalDeviceIdentifier?: string
  readonly timezone?: string
  readonly location: { readonly latitude: number; readonly longitude: number }
  readonly deviceSettings?: { readonly settings: Readonly<Record<string, unknown>>; readonly timestamp: number }
  readonly carrier?: string
}

/** Accepted requests, which end-to-end tests read. */
const accepted = ownState(() => ({ activations: [] as SetupRequest[], starts: [] as SetupRequest[] }))

/** The number of the last device that was added. A removed device's number isn't used again. */
const lastDevice = ownState(() => ({ id: 33_000 }))

function newDeviceOf(imei: string | undefined): NewDevice {
  const newDevice = newDevices.find(each => each.imei === imei)
  if (!newDevice) throw new Refusal(404, 'DeviceDoesNotExist')
  return newDevice
}

/** Returns the type of a device, which can be new or already registered. */
function typeOf(call: UserCall) {
  const { imei = '' } = call.values
  const registered = call.cloud.world.devices.find(device => device.imei === imei)
  const deviceInfo = registered
    ? { code: registered.model.code, isDualSim: registered.setup?.isDualSim, refusal: undefined }
    : newDeviceOf(imei)
  const { code, isDualSim = false, refusal } = deviceInfo
  if (refusal?.at === 'type') throw new Refusal(400, refusal.code)
  const { category, typeName } = modelOf(code)
  return { type: { category, deviceTypeName: typeName, isAllInOneSim: !isDualSim, model: code }, isDualSim }
}

function activate(call: UserCall): Reply {
  const { cloud, user } = call
  const { world } = cloud
  const sent = call.body as SetupRequest
  const registered = world.devices.find(({ key }) => key === sent.physicalDeviceIdentifier)
  if (registered && !isOwnedBy(registered, user)) throw new Refusal(409, 'DeviceAlreadyExists')
  if (registered?.setup?.sim === 'Activation') throw new Refusal(409, 'SimStateChangeInProgress')
  if (registered?.setup?.sim === 'Activated' && (sent.carrier ?? registered.setup.carrier) === registered.setup.carrier)
    throw new Refusal(409, 'DeviceAlreadyAdded')
  const newDevice = newDevices.find(({ imei }) => imei === sent.originalDeviceIdentifier)
  if (!registered) {
    const { refusal } = newDeviceOf(sent.originalDeviceIdentifier)
    if (refusal?.at === 'activate') throw new Refusal(409, refusal.code)
  }
  accepted(call).activations.push(sent)
  const device =
    registered ?? registerNewDevice(newDeviceOf(newDevice?.imei), sent.deviceName, user, ++lastDevice(call).id)
  const lifecycle = device.traits.has('not activated') ? 'Idle' : (device.setup?.lifecycle ?? 'Active')
  const setup = { sim: 'Activation', lifecycle, carrier: sent.carrier ?? 'Att' } as const
  device.setup = { ...setup, isDualSim: device.setup?.isDualSim ?? false }
  if (!registered) {
    Object.assign(device, sent.location, { timezone: sent.timezone ?? 'US/Central', rotateAngle: undefined })
    world.devices.unshift(device)
  }
  const oldKey = sent.replacementPhysicalDeviceIdentifier
  if (oldKey) {
    const flags = { isSettingsTransferred: null, isLocationTransferred: null }
    device.replacement = { id: device.id, oldKey, status: 'OnboardingInProgress', ...flags }
  }
  cloud.later(() => {
    if (device.setup) device.setup.sim = newDevice?.fails === 'SIM' ? 'ActivationFailed' : 'Activated'
  }, 4)
  return ok({})
}

function start(call: UserCall): Reply {
  const sent = call.body as SetupRequest
  const device = call.cloud.world.devices.find(({ key }) => key === sent.physicalDeviceIdentifier)
  if (!device || !isOwnedBy(device, call.user)) throw new Refusal(404, 'DeviceNotAvailable')
  const newDevice = newDevices.find(({ imei }) => imei === device.imei)
  if (newDevice?.refusal?.at === 'start') throw new Refusal(400, newDevice.refusal.code)
  if (device.setup?.lifecycle === 'Onboarding') throw new Refusal(409, 'DeviceIsAlreadyAwaited')
  if (!device.setup || device.setup.lifecycle === 'Active') throw new Refusal(409, 'DeviceAlreadyAdded')
  accepted(call).starts.push(sent)
  device.setup.lifecycle = 'Onboarding'
  call.cloud.later(() => finishSetup(call, device, newDevice, sent), 6)
  return ok({})
}

/**
 * Finishes the setup: the device is switched on and contacts the server. Some example devices never do, to simulate a
 * failed setup.
 */
function finishSetup(
  call: UserCall,
  device: Device,
  newDevice: NewDevice | undefined,
  { deviceSettings }: SetupRequest,
): void {
  if (!device.setup) return
  device.setup.lifecycle = newDevice?.fails === 'contact' ? 'TimeoutOnboarding' : 'Active'
  if (device.setup.lifecycle !== 'Active') return
  const defaults = newSettings(device)
  const { sdFormatRequired, ...settings } = deviceSettings?.settings ?? {}
  const appliedAt = Date.now()
  const changedAt = deviceSettings?.timestamp ?? appliedAt
  const applied = { ...defaults.applied, ...settings }
  Object.assign(settingsOf(call, device), defaults, { applied, changedAt, appliedAt })
  if (sdFormatRequired) device.sdCardFreeSpace = 100
  device.lastSyncAt = Date.now()
  if (device.replacement) Object.assign(device.replacement, { status: 'OnboardingCompleted', onboardedAt: Date.now() })
}

const control: Family = {
  'GET /control/onboarding': call => ok(accepted(call)),
  /** A page with the QR codes of all new devices, to be scanned with a phone. */
  'GET /new-devices': () => {
    const figures = newDevices.map(
      ({ imei, about }) => `<figure>${renderSVG(imei)}<figcaption>${imei}<br>${about}</figcaption></figure>`,
    )
    const style = 'body{font:16px sans-serif;background:#fff}figure{display:inline-block;width:240px;margin:32px}'
    const page = `<!doctype html><meta charset="utf-8"><title>New devices</title><style>${style}</style>${figures.join('')}`
    return { status: 200, body: Buffer.from(page), headers: { 'Content-Type': 'text/html' } }
  },
}

/** The setup of new devices, and of those that replace an old one. */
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
