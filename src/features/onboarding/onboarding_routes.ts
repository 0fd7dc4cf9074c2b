import { defineRoute } from '../../kernel/route'
import type { Router } from '../../kernel/router'
import type { MultiPageFlow } from '../../kernel/scope'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { CameraModel } from '../../models/camera/camera_model'
import {
  type ActivationModel,
  canReplaceFailedSimCard,
  type ReplacedDevice,
} from '../../models/camera/device_activation_model'
import type { Carrier } from '../../models/camera/sim_card'

/** The pages for adding a device, from its QR code to the end of its setup. */
export const onboardingFlow: MultiPageFlow = { name: 'onboarding' }

const flow = { flow: onboardingFlow }

export const scanDeviceQrCodeRoute = defineRoute('/onboard/qr', () => import('./scan/device_code_scan_page'), flow)

/**
 * Lets the user type the IMEI if the QR code can't be scanned. The result is the device, once the server has confirmed
 * its IMEI.
 */
export const imeiInputRoute = defineRoute<void, ActivationModel>(
  '/onboard/manual_imei',
  () => import('./scan/manual_imei_page'),
  flow,
)

export interface DeviceActivationArgs {
  readonly activation: ActivationModel
}

export interface SimCardChoicePageArgs extends DeviceActivationArgs {
  /** The carrier of the SIM card that is in the device now and has to be removed first. */
  readonly currentCarrier?: Carrier | undefined
}

/** Lets the user choose one of two SIM cards and insert it. Continues with the activation. */
export const simCardChoiceRoute = defineRoute<SimCardChoicePageArgs, ActivationPageResult>(
  '/onboard/sim',
  () => import('./sim/sim_card_choice_page'),
  flow,
)

export interface ReplaceableDevicesArgs extends DeviceActivationArgs {
  readonly replaceableDevices: readonly CameraModel[]
}

/** Shows details of the new device. The user chooses whether to add it or to replace another device with it. */
export const addOrReplaceDeviceRoute = defineRoute<ReplaceableDevicesArgs>(
  '/onboard/simInformation',
  () => import('./sim/sim_information_page'),
  flow,
)

/** Lets the user choose the old device that the new one replaces. The result is the old device. */
export const replaceableDevicePickerRoute = defineRoute<ReplaceableDevicesArgs, ReplacedDevice>(
  '/onboard/replace_device',
  () => import('./replacement/replace_device_page'),
  flow,
)

/** Lets the user move the plan of the replaced device to the new one. */
export const planTransferRoute = defineRoute<DeviceActivationArgs>(
  '/onboard/import_plan',
  () => import('./replacement/move_plan_to_new_device_page'),
  flow,
)

/**
 * The result of the activation page after a successful activation. If the activation fails or the user leaves early,
 * the result is undefined.
 */
export type ActivationPageResult = 'successful'

/** Activates a device's SIM card and waits for the device's first sync. Then the setup continues. */
export const deviceActivationRoute = defineRoute<DeviceActivationArgs, ActivationPageResult>(
  '/onboard/activation',
  () => import('./activation/activation_page'),
  flow,
)

/**
 * Returns arguments for `simCardChoiceRoute` if the user has to choose a SIM card before the activation, else
 * undefined. `listedDevice`: the device, if the user has added it before. In that case, the user only chooses again if
 * there was a problem with the SIM card.
 */
export function getSimCardChoicePageArgsIfNeeded(
  activation: ActivationModel,
  listedDevice: AppCameraModel | undefined,
): SimCardChoicePageArgs | undefined {
  if (
    activation.activationType !== 'dual' ||
    activation.carrier ||
    (listedDevice && !canReplaceFailedSimCard(listedDevice))
  )
    return undefined
  return { activation, currentCarrier: listedDevice && (listedDevice.carrier ?? 'unknown') }
}

export function openDeviceActivation(
  router: Pick<Router, 'push'>,
  activation: ActivationModel,
  listedDevice: AppCameraModel | undefined,
): void {
  const choice = getSimCardChoicePageArgsIfNeeded(activation, listedDevice)
  void (choice ? router.push(simCardChoiceRoute, choice) : router.push(deviceActivationRoute, { activation }))
}

export interface DeviceSetupPageArgs {
  /** The device's ID, which the server calls `physicalDeviceIdentifier`. */
  readonly cameraId: string
  /** Whether to open the missing steps one after the other, until the user cancels one. */
  readonly opensMissingSteps?: boolean
}

/** The setup of an activated device: its plan, location and settings. */
export const deviceSetupRoute = defineRoute<DeviceSetupPageArgs>(
  '/onboard/onboarding_setup',
  () => import('./setup/onboarding_setup_page'),
  flow,
)

/** Copies the settings of another camera to the new one. The result is true if the settings were copied. */
export const cameraSettingsImportRoute = defineRoute<DeviceSetupPageArgs, boolean>(
  '/onboard/import_settings',
  () => import('./setup/import_settings_page'),
  flow,
)

/** Proposes a plan for a new device. The result is `done` if the device has a plan afterwards. */
export const deviceSetupPlanSelectionRoute = defineRoute<DeviceSetupPageArgs, 'done'>(
  '/onboard/subscription',
  () => import('./setup/subscription_page'),
  flow,
)

/** Shows how settings, location and photos are moved from the replaced device to the new one. */
export const deviceReplacementProgressRoute = defineRoute<DeviceSetupPageArgs>(
  '/onboard/replace_device_import_data',
  () => import('./replacement/device_replacement_progress_page'),
  flow,
)
