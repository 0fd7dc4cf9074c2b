import * as z from 'zod/mini'
import { AppCameraModel, getCameraFieldsToStore } from '../../src/models/camera/app_camera_model'
import { CameraModel } from '../../src/models/camera/camera_model'
import { CameraPlanModel } from '../../src/models/camera/camera_plan_model'
import { DeviceStatusesModel } from '../../src/models/camera/device_status'
import { fromCameraModel } from '../../src/models/camera/from_camera_model'
import { createLenientListSchema } from '../../src/models/json_schemas'

export interface DecodeTimes {
  readonly fromCloudMs: number
  readonly fromStoreMs: number
}

/**
 * Measures the part of the first page's loading time that is neither network nor storage: parsing the devices of a
 * large account.
 */
function measure(): DecodeTimes {
  const responses = createCloudResponses(60)
  const startMs = performance.now()
  const cameras = decode(responses)
  const decodedMs = performance.now()
  const stored = cameras.map(camera => JSON.stringify(getCameraFieldsToStore(camera)))
  const storedMs = performance.now()
  for (const text of stored) z.parse(AppCameraModel, JSON.parse(text))
  return { fromCloudMs: decodedMs - startMs, fromStoreMs: performance.now() - storedMs }
}

Object.assign(globalThis, { measure })

function decode(responses: ReturnType<typeof createCloudResponses>): AppCameraModel[] {
  const devices = z.parse(createLenientListSchema(CameraModel, 'device'), JSON.parse(responses.devices))
  const { cameraStatuses } = z.parse(DeviceStatusesModel, JSON.parse(responses.statuses))
  const plans = z.parse(createLenientListSchema(CameraPlanModel, 'plan'), JSON.parse(responses.plans))
  return devices.map((device, at) => fromCameraModel(device, { status: cameraStatuses[at], subscription: plans[at] }))
}

function createCloudResponses(count: number) {
  const numbers = Array.from({ length: count }, (_, at) => 860_000_000_000_000 + at)
  return {
    devices: JSON.stringify(numbers.map(device)),
    statuses: JSON.stringify({ cameraStatuses: numbers.map(status), pwsStatuses: [] }),
    plans: JSON.stringify(numbers.map(plan)),
  }
}

const device = (imei: number) => ({
  physicalDeviceIdentifier: `508_${imei}`,
  originalDeviceIdentifier: String(imei),
  deviceId: imei % 100_000,
  deviceModel: '508',
  deviceType: { category: 'Ridge', deviceTypeName: 'Ridge [508]', isAllInOneSim: true, model: '508' },
  name: `Creek ${imei % 100}`,
  latitude: 32.0076,
  longitude: -99.9914,
  rotateAngle: 120,
  timezone: 'US/Central',
  ownerUser: { email: 'someone@example.com', name: 'Someone', userId: 17 },
  manufacturer: 'Pellgrove',
  carrier: 'Att',
  lifecycleState: 'Active',
  simStatus: 'Activated',
  isDualSim: false,
  isForeign: false,
  sharedWith: ['friend@example.com'],
  sharedWithCount: 1,
  simCards: ['Att', 'Verizon'].map(carrier => ({
    imei: String(imei),
    iccid: `${imei}0000`,
    carrier,
    status: 'Activated',
    isInUse: carrier === 'Att',
  })),
  estrousDate: null,
  wasSubscribed: true,
  isDeviceNotificationEnabled: true,
  activeDeviceReplacement: null,
})

const status = (imei: number) => ({
  physicalDeviceIdentifier: `508_${imei}`,
  lastSyncDateUnixTime: 1_685_450_351_820,
  firmwareVersion: '26.028.115',
  signalStrength: 'Good',
  batteryLevel: 80,
  batteryLevelBar: 'Level_75',
  externalBatteryLevel: 80,
  externalBatteryLevelBar: 'Bar_3',
  sdCardCountOfImages: 1200,
  sdCardFreeSpace: 40,
  sdCardCountOfVideos: 30,
  deviceState: { onDemandState: 'OnDemandEnabled', onDemandError: 'None', newPhotoCounter: 3 },
})

const plan = (imei: number) => ({
  currencyCode: 'USD',
  finalPrice: 8,
  basicPlan: {
    id: 2,
    name: '1000 Photos',
    displayName: '1000 Photos',
    features: [
      { featureId: 1, name: 'TopOffPackage', price: 5 },
      { featureId: 2, firmwareCompatibilities: [{ deviceType: 'Ridge', minFirmwareVersion: '26.024.103' }] },
    ],
  },
  cameraPlan: { id: 26_492, status: 'Active', duration: 1, physicalDeviceIdentifier: `508_${imei}` },
  transmissionInfo: ['Image', 'Video', 'HDPhoto'].map(counterName => ({ counterName, used: 4, leftLimit: 996 })),
  featureExtensionSubscription: [2],
  liveViewEnabled: true,
  liveViewDuration: '01:30:00',
  liveViewDurationUsed: '00:12:10.5000000',
})
