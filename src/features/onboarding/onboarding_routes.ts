import { route } from '../../kernel/route'
import type { Router } from '../../kernel/router'
import type { Flow } from '../../kernel/scope'
import { type ActivationModel, hasSimTrouble, type ReplacedDevice } from '../../models/camera/activation_model'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { CameraModel } from '../../models/camera/camera_model'
import type { Carrier } from '../../models/camera/sim_card'

/** The way of one device from its code to its work. */
export const onboardingFlow: Flow = { name: 'onboarding' }

const flow = { flow: onboardingFlow }

/** Reads the code on a device with the phone's camera. */
export const onboardRoute = route('/onboard/qr', () => import('./scan/scan_page'), flow)

/** For a code that can't be read. Gives the device once the cloud knows its number. */
export const manualImeiRoute = route<void, ActivationModel>(
  '/onboard/manual_imei',
  () => import('./scan/manual_imei_page'),
  flow,
)

export interface ActivationArgs {
  readonly activation: ActivationModel
}

export interface SimPageArgs extends ActivationArgs {
  /** Whose card is in the device already, and has to come out first. */
  readonly present?: Carrier | undefined
}

/** Which of two SIM cards a device gets, and how it gets it. Goes on to the device's activation. */
export const simRoute = route<SimPageArgs, ActivationPageResult>('/onboard/sim', () => import('./sim/sim_page'), flow)

export interface ReplaceableArgs extends ActivationArgs {
  readonly replaceableDevices: readonly CameraModel[]
}

/** What the cloud knows of the device, and whether it is one more or takes another's place. */
export const simInformationRoute = route<ReplaceableArgs>(
  '/onboard/simInformation',
  () => import('./sim/sim_information_page'),
  flow,
)

/** Gives the old device that the new one takes over from. */
export const replaceDeviceRoute = route<ReplaceableArgs, ReplacedDevice>(
  '/onboard/replace_device',
  () => import('./replacement/replace_device_page'),
  flow,
)

/** The plan of the device whose place the new one takes. */
export const importPlanRoute = route<ActivationArgs>(
  '/onboard/import_plan',
  () => import('./replacement/import_plan_page'),
  flow,
)

/** Undefined when the user has left before it was clear, or because of an error. */
export type ActivationPageResult = 'successful'

/** Brings a device to work: its SIM, its batteries, its first call. Goes on to what it lacks then. */
export const activationRoute = route<ActivationArgs, ActivationPageResult>(
  '/onboard/activation',
  () => import('./activation/activation_page'),
  flow,
)

/**
 * What the user is asked of a device with two SIM cards, before it is activated. `known` is the device on their list: its
 * card is asked for again only when it gives trouble. Undefined when there is nothing to ask.
 */
export function simChoiceOf(activation: ActivationModel, known: AppCameraModel | undefined): SimPageArgs | undefined {
  if (activation.activationType !== 'dual' || activation.carrier || (known && !hasSimTrouble(known))) return undefined
  return { activation, present: known && (known.carrier ?? 'unknown') }
}

/** Begins with the first page that a device needs. */
export function openActivation(
  router: Pick<Router, 'push'>,
  activation: ActivationModel,
  known: AppCameraModel | undefined,
): void {
  const choice = simChoiceOf(activation, known)
  void (choice ? router.push(simRoute, choice) : router.push(activationRoute, { activation }))
}

export interface SetupPageArgs {
  /** The device's physical identifier. */
  readonly cameraId: string
  /** Leads through the steps one after the other, as long as the user takes each. */
  readonly leads?: boolean
}

/** What makes a device that works the user's own: a plan, its place, their settings. */
export const onboardingSetupRoute = route<SetupPageArgs>(
  '/onboard/onboarding_setup',
  () => import('./setup/onboarding_setup_page'),
  flow,
)

/** Which of the user's cameras the new one is set like. Gives true when it is. */
export const importSettingsRoute = route<SetupPageArgs, boolean>(
  '/onboard/import_settings',
  () => import('./setup/import_settings_page'),
  flow,
)

/** The plan that a new device would usually get. Gives `done` when it has one. */
export const subscriptionRoute = route<SetupPageArgs, 'done'>(
  '/onboard/subscription',
  () => import('./setup/subscription_page'),
  flow,
)

/** What else comes over from the device whose place this one takes. */
export const replaceDeviceImportDataRoute = route<SetupPageArgs>(
  '/onboard/replace_device_import_data',
  () => import('./replacement/import_data_page'),
  flow,
)
