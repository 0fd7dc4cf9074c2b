import type { ActivationModel } from '../models/camera/device_activation_model'

/** A newly scanned camera, for tests. */
export const sampleDeviceActivation: ActivationModel = {
  physicalDeviceIdentifier: '301_86',
  imei: '86',
  model: 301,
  category: 'SCOUT-DARK',
  ownerEmail: 'hannah@example.com',
  deviceName: 'Scout Dark',
  activationType: 'single',
  activationMode: 'onboard',
  isManualEntry: false,
}
