import type { ActivationModel } from '../models/camera/activation_model'

/** For tests: a camera that somebody has just scanned. */
export const sampleDevice: ActivationModel = {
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
