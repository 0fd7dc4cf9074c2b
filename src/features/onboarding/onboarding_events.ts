import type { DeviceActivationProblem } from './activation/activation_step'
import { resumedSetupAnalyticsNames } from './card/resumed_setup_analytics_names'

// Names of the analytics events for adding a device. Don't correct irregular names: reports compare the events of
// several years by name.

/**
 * The names of one analytics event. Which name is sent depends on how the user started the setup, for example by
 * scanning a code. If there is no name for that case, no event is sent.
 */
export interface EventNamesBySetupMethod {
  /**
   * The event's name in the new onboarding flow. If it's missing, the new flow uses `scanned`, `typed` or `resumed`,
   * as the old flow does.
   */
  readonly now?: string
  readonly scanned?: string
  readonly typed?: string
  /**
   * The event's name if the user has resumed the setup from the device card. `*` stands for the name of the button
   * that the user tapped.
   */
  readonly resumed?: string
  /**
   * Adds `Source: 'Device Card'` to the event in every setup that was resumed from the device card. Without this
   * flag, only setups with the mode `onboardResumeActivation` add it. Ignored if the event is sent with its `now`
   * name.
   */
  readonly hasSource?: true
}

const withoutDirection = 'Edit Device Direction_Skip Direction and Orientation'

export const createQrAndManualEventNames = (name: string) => ({
  scanned: `Scan QR Device Onboarding - ${name}`,
  typed: `Manual Device Onboarding - ${name}`,
})
export const createDeviceSetupEventNames = (name: string, resumed = name) => ({
  ...createQrAndManualEventNames(name),
  resumed: `*_${resumed}`,
})
const skipDirection = (answer: string) => ({
  scanned: `Scan QR Device Onboarding_${withoutDirection}${answer}`,
  typed: `Manual Device Onboarding_${withoutDirection}${answer}`,
  resumed: `*_${withoutDirection}${answer}`,
})
const sameName = (name: string) => ({ now: name, scanned: name, typed: name })

export const onboardingAnalyticsEventNames = {
  cameraAllowed: { ...sameName('Device Onboarding_Access Camera_Accept'), now: 'Access Camera_Accept' },
  cameraDenied: { ...sameName('Device Onboarding_Access Camera_Cancel'), now: 'Access Camera_Cancel' },
  light: sameName('Device Onboarding_Torch'),
  scanLeft: sameName('Scan QR Device Onboarding - Back'),
  typing: sameName('Device Onboarding_Manual'),
  typingLeft: sameName('Manual Device Onboarding - Back'),
  codeRefused: { ...sameName('Scan QR Device Onboarding_Validation Failed Error'), now: 'IMEI Validation Failed' },

  carrierChosen: sameName('Choose Carrier'),
  simInserted: sameName('Insert Sim Card_Next'),
  deviceAdded: { now: 'Add New Device' },

  carrierActivation: { now: 'Carrier Activation' },
  carrierActivated: {
    now: 'Carrier Activation Successful',
    ...createQrAndManualEventNames('Carrier Activation'),
  },
  carrierFailed: { now: 'Carrier Activation_Failed', ...createQrAndManualEventNames('Carrier Activation') },
  carrierHidden: { now: 'Carrier Activation_Hide', ...createDeviceSetupEventNames('Carrier Activation_Hide') },
  carrierActivatedHidden: { now: 'Carrier Activation Successful_Hide' },
  activation: { now: 'Device Activation', ...createQrAndManualEventNames('Device Activation') },
  prepared: {
    now: 'Device Activation_Next',
    ...createDeviceSetupEventNames('Device Activation_next', 'Device Activation_Next'),
  },
  formatShown: { now: 'Device_Activation_FormatSD Card', ...createDeviceSetupEventNames('Format SD Card') },
  formatConfirmed: {
    now: 'Device_Activation_FormatSD Card_Next',
    ...createDeviceSetupEventNames('Format SD Card_next', 'Format SD Card_Next'),
  },
  formatClosed: {
    now: 'Device_Activation_FormatSD Card_Close',
    ...createDeviceSetupEventNames('Format SD Card_close', 'Format SD Card_Close'),
  },
  batteryShown: { ...createDeviceSetupEventNames('Battery Selection', 'Battery Type'), hasSource: true },
  batteryChosen: createDeviceSetupEventNames('Battery Selection_Next', 'Battery Type_Next'),
  powerOn: { now: 'Power On Device', ...createDeviceSetupEventNames('Power on Device') },
  powerOnHidden: { now: 'Power On Device_Hide', ...createDeviceSetupEventNames('Power on Device_Hide') },
  hintShown: sameName('Power On Device_Info Slider'),
  registered: { now: 'Device Activation_Successful', ...createDeviceSetupEventNames('Device Registered') },
  registeredHidden: sameName('Device Activation_Successful_Hide'),
  registeredNext: createDeviceSetupEventNames('Device Registered_next', 'Device Registered_Next'),

  location: { now: 'Set Device Location', ...createDeviceSetupEventNames('Edit Device Location') },
  locationConfirmed: {
    now: 'Set Device Location_Confirm',
    ...createDeviceSetupEventNames('Edit Device Location_next', 'Edit Device Location_Next'),
  },
  locationBack: {
    now: 'Set Device Location_back',
    ...createDeviceSetupEventNames('Edit Device Location_back', 'Edit Device Location_Back'),
  },
  locationSearch: sameName('Set Device Location_Search'),
  locationSearch_Clear: sameName('Set Device Location_Search_Clear'),
  'locationSearch_No Result Found': sameName('Set Device Location_Search_No Result Found'),
  locate: { now: 'Set Device Location_GPS', ...createDeviceSetupEventNames('Edit Device Location_GPS') },
  permissionLeft: sameName('Set Location_Permission_Cancel'),
  layerChosen: {
    now: 'Set Device Location_Map Layer Change',
    ...createDeviceSetupEventNames('Edit Device Location_Map Layer Change'),
  },
  layersLeft: { resumed: '*_Edit Device Location_Map Layer Change_Cancel' },
  compassLive: sameName('Set Direction_Switch to Live Compass'),
  compassManual: sameName('Set Direction_Switch to Manual Compass'),
  directionConfirmed: {
    now: 'Set Direction_Confirm',
    ...createDeviceSetupEventNames('Edit Device Direction_Confirm'),
  },
  directionBack: { now: 'Set Direction_Back', resumed: '*_Edit Device Direction_Back' },
  directionLeftOut: sameName('Set Direction_Continue without Direction'),
  directionDiscard: sameName('Set Direction_Skip_Discard Changes'),
  directionDiscardAgreed: sameName('Set Direction_Skip_Discard Changes_Discard'),
  directionDiscardCancelled: sameName('Set Direction_Skip_Discard Changes_Cancel'),
  directionSkip: skipDirection(''),
  directionSkipAgreed: skipDirection('_Skip'),
  directionSkipCancelled: skipDirection('_Cancel'),
  subscription: { now: 'Subscription', ...createDeviceSetupEventNames('Subscription') },
  planChanged: {
    now: 'Subscription_Change Plan',
    ...createDeviceSetupEventNames('Subscription_change plan', 'Subscription_Change Plan'),
  },
  planNext: { now: 'Subscription_Next', ...createDeviceSetupEventNames('Subscription_next', 'Subscription_Next') },
  /** Despite its name, this is also sent if the user already has a payment card: the app doesn't know that yet. */
  paymentNext: { resumed: '*_Subscription_Add Method of Payment_Next' },
  planFailed: sameName('Subscription Failed'),
  planRetried: sameName('Subscription Failed_Try Again'),
  planFailureLeft: sameName('Subscription Failed_Cancel'),

  placing: { now: 'Set Location and Direction' },
  importSettings: { now: 'Import Settings' },
  importing: { now: 'Import Settings_Device List_Select Device_Importing' },
  imported: { now: 'Import Settings_Device List_Select Device_Import Completed' },
  importFailed: { now: 'Import Settings_Error' },
  importRetried: { now: 'Import Settings_Error_Try Again' },
  /** Events for copying the settings of the replaced device to the new one. */
  copyFailed: sameName('Import Settings_Error'),
  copyRetried: sameName('Import Settings_Error_Try Again'),
  settingsReset: { now: 'Import Settings_Reset to Default' },
  placeAsked: { now: 'Go to Home_Trigger to Set Location' },
  placeWanted: { now: 'Go to Home_Trigger to Set Location_Set' },
  placeDeclined: { now: 'Go to Home_Trigger to Set Location_Cancel' },
  home: { now: 'Go to Home' },
} satisfies Readonly<Record<string, EventNamesBySetupMethod>>

export type OnboardingAnalyticsEvent = keyof typeof onboardingAnalyticsEventNames

/**
 * If the user resumed the setup with one of these buttons, the event names contain a different wording. Each entry
 * has the usual wording and its replacement.
 */
const specialSpellings: Readonly<Record<string, readonly [usual: string, specialSpelling: string] | undefined>> = {
  'Add to Quarrow Cam': ['Setup Payment', 'Add Method of Payment'],
  'Continue Activation': ['Live View', 'Live view'],
}

/**
 * Irregular names of analytics events during a resumed setup. The keys are the names that would follow the usual
 * pattern. Undefined if no event is sent.
 */
const irregularNames: Readonly<Record<string, string | undefined>> = {
  'Continue Activation_Device Activation_Next': 'Continue Activation_Next',
  'Resume Activation_Format SD Card_Close': undefined,
  'Continue Activation_Subscription_Next': undefined,
  'Resume Activation_Subscription_Add Method of Payment_Next': undefined,
  'Add to Quarrow Cam_Device Registration Failed': undefined,

  'Continue Activation_Subscription_Confirm_Success': 'Continue Activation_Subscription_Success',
  'Continue Activation_Subscription and Live view Selected_Confirm_Success':
    'Continue Activation_Subscription and Live view Selected_Success',
  'Continue Activation_Subscription_Promocode_Failed': undefined,
  'Resume Activation_Subscription_Confirm_Success': 'Resume Activation_Success',
  'Resume Activation_Subscription_Confirm_Failed': 'Resume Activation_Failed',
  'Add to Quarrow Cam_Subscription_Live View Not Selected_Confirm_Success':
    'Add to Quarrow Cam_Subscription_Live View Not Selected_Success',
  'Add to Quarrow Cam_Subscription_Live View Not Selected_Confirm_Failed':
    'Add to Quarrow Cam_Subscription_Live View Not Selected_Failed',
  'Add to Quarrow Cam_Subscription and Live View Selected_Confirm_Success':
    'Add to Quarrow Cam_Subscription and Live View Selected_Success',
  'Add to Quarrow Cam_Subscription and Live View Selected_Confirm_Failed':
    'Add to Quarrow Cam_Subscription and Live View Selected_Failed',

  'Add to Quarrow Cam_Subscription_Add Method of Payment_Add Card_Success':
    'Add to Quarrow Cam_Subscription_Add Method of Payment_Success',
  'Add to Quarrow Cam_Subscription_Add Method of Payment_Add Card_Failed':
    'Add to Quarrow Cam_Subscription_Add Method of Payment_Failed',
  'Continue Activation_Subscription_Setup Payment_Add Card_Success':
    'Continue Activation_Subscription_Setup Payment_Add Card_Successfully Added',
  'Continue Activation_Onboarding Completed': 'Continue Activation_Completed',
  'Continue Activation_Onboarding without Live view_Completed':
    'Continue Activation_Onboarding without Live View_Completed',
  'Continue Activation_Onboarding with Live view_Completed': 'Continue Activation_Onboarding with Live View_Completed',
  'Resume Activation_Onboarding without Live View_Completed':
    'Resume Activation_Onboarding Without Live View Completed',
  'Resume Activation_Onboarding with Live View_Completed': 'Resume Activation_Onboard with Live View Completed',
  'Continue Activation_Subscription_Setup Payment_Add Card_Back': 'Continue Activation_Subscription_Setup Payment_Back',
  'Resume Activation_Subscription_Setup Payment_Add Card_Back': 'Resume Activation_Subscription_Setup Payment_Back',
}

const cardLabels = Object.values(resumedSetupAnalyticsNames)

/**
 * Returns the name of an analytics event during a resumed setup. `card` names the button that resumed the setup, and
 * replaces the `*` in `name`. Undefined if no event is sent for this button.
 */
export function getResumedSetupEventName(card: string, name: string | undefined): string | undefined {
  const [standardSpelling = '', specialSpelling = ''] = specialSpellings[card] ?? []
  const eventName = name?.replace('*', card).replace(standardSpelling, specialSpelling)
  if (eventName === undefined || cardLabels.some(other => other !== card && eventName.startsWith(other)))
    return undefined
  return eventName in irregularNames ? irregularNames[eventName] : eventName
}

/** What the user does in the support dialog, as the end of an event name. */
export type SupportDialogEventNameSuffix = '' | '_Call' | '_Email' | '_Cancel'

export function getImeiHelpEventNames(step: SupportDialogEventNameSuffix): EventNamesBySetupMethod {
  const now = `IMEI Validation Failed_Contact Support${step}`
  if (step === '_Email') return sameName(now)
  const blank = step === '_Call' ? ' ' : ''
  return {
    now,
    scanned: `Scan QR Device Onboarding_Validation Failed Error_Contact Support${step}`,
    typed: `Manual Device Onboarding_Next_${blank}IMEI Validation Fail_Contact Support${step}`,
  }
}

/** Why a device can't be activated. `cameraAddedToUser`: the user has already added it. */
export type DeviceActivationFailureReason = DeviceActivationProblem | 'cameraAddedToUser'

const problems: Partial<Record<DeviceActivationFailureReason, string>> = {
  cameraNotFoundOnCarrier: 'Device Not Found On Carrier',
  deviceActivationTimedOut: 'Device Activation_Failed',
  innerError: 'Carrier Activation_Failed',
  carrierStateChanging: 'Carrier Activation_Failed',
  simActivationFailed: 'Carrier Activation_Failed',
  cameraAddedToAnotherUser: 'Device Linked with Another Account',
  cameraAddedToUser: 'Device Already Activated',
}

/**
 * The end of the event name for a failed activation. Empty when the app shows the error, otherwise what the user does
 * next.
 */
export type ActivationFailureEventNameSuffix =
  '' | '_Try Again' | '_Cancel' | '_View' | '_Ok' | `_Contact Support${SupportDialogEventNameSuffix}`

const alreadyAdded = 'Device Already Activated in Your Account Error_Got It'
const linkedError = 'Device Linked to Another Account Error'
const scannedProblems: Partial<Record<ActivationFailureEventNameSuffix, string>> = {
  _Cancel: `Scan QR Device Onboarding_Carrier Activation_${linkedError} _Cancel`,
  '_Contact Support_Call': `Scan QR Device Onboarding_Carrier Activation _${linkedError}_Customer Support_Call`,
}

const linkedSupportCancelled = `Scan QR Device Onboarding_Carrier Activation _${linkedError}_Customer Support_Cancel`

/**
 * Returns the names of the analytics event for a failed activation, or for the user's reaction to it. `isNewPage` is
 * true if the device is set up in the new onboarding flow, which only exists for cameras.
 */
export function getActivationFailureEventNames(
  problem: DeviceActivationFailureReason,
  step: ActivationFailureEventNameSuffix,
  isNewPage: boolean,
): EventNamesBySetupMethod {
  if (step === '_Ok') {
    return {
      now: 'Device Already Activated_Ok',
      scanned: `Scan QR Device Onboarding_${alreadyAdded}`,
      typed: `Manual Device Onboarding_Next_${alreadyAdded}`,
    }
  }
  const newName = problems[problem]
  // A failed activation by the carrier isn't tracked here, because `trackCarrierResult` does that.
  const isTracked = step !== '' || newName !== 'Carrier Activation_Failed'
  if (isNewPage && newName && isTracked) return sameName(`${newName}${step}`)
  const scanned = scannedProblems[step]
  const isLinked = problem === 'cameraAddedToAnotherUser' && step === '_Contact Support_Cancel'
  return {
    ...(scanned && { scanned }),
    ...(isLinked && { scanned: linkedSupportCancelled, typed: linkedSupportCancelled }),
    ...(step !== '_Contact Support_Email' && { resumed: `*_Device Registration Failed${step}` }),
  }
}
