import type { ActivationProblem } from './activation/activation_step'
import { resumeNames } from './card/resume_names'

// What reports call the steps of adding a device. They are compared by name over the years: where one isn't made like the
// others, it stays as it is.

/** Where one is missing, there is no event on that way. */
export interface EventNames {
  /** With the newer way of adding devices. Without it the older names go on. */
  readonly now?: string
  readonly scanned?: string
  readonly typed?: string
  /** For who goes on from the device's card. `*` stands for what the card says. */
  readonly resumed?: string
  /** The older names tell for every device card that they come from it, not only where an activation is resumed. */
  readonly hasSource?: true
}

const withoutDirection = 'Edit Device Direction_Skip Direction and Orientation'

export const ofNew = (name: string) => ({
  scanned: `Scan QR Device Onboarding - ${name}`,
  typed: `Manual Device Onboarding - ${name}`,
})
export const usual = (name: string, resumed = name) => ({ ...ofNew(name), resumed: `*_${resumed}` })
const skipped = (answer: string) => ({
  scanned: `Scan QR Device Onboarding_${withoutDirection}${answer}`,
  typed: `Manual Device Onboarding_${withoutDirection}${answer}`,
  resumed: `*_${withoutDirection}${answer}`,
})
const alike = (name: string) => ({ now: name, scanned: name, typed: name })

export const onboardingEvents = {
  cameraAllowed: { ...alike('Device Onboarding_Access Camera_Accept'), now: 'Access Camera_Accept' },
  cameraDenied: { ...alike('Device Onboarding_Access Camera_Cancel'), now: 'Access Camera_Cancel' },
  light: alike('Device Onboarding_Torch'),
  scanLeft: alike('Scan QR Device Onboarding - Back'),
  typing: alike('Device Onboarding_Manual'),
  typingLeft: alike('Manual Device Onboarding - Back'),
  codeRefused: { ...alike('Scan QR Device Onboarding_Validation Failed Error'), now: 'IMEI Validation Failed' },

  carrierChosen: alike('Choose Carrier'),
  simInserted: alike('Insert Sim Card_Next'),
  deviceAdded: { now: 'Add New Device' },

  carrierActivation: { now: 'Carrier Activation' },
  carrierActivated: { now: 'Carrier Activation Successful', ...ofNew('Carrier Activation') },
  carrierFailed: { now: 'Carrier Activation_Failed', ...ofNew('Carrier Activation') },
  carrierHidden: { now: 'Carrier Activation_Hide', ...usual('Carrier Activation_Hide') },
  carrierActivatedHidden: { now: 'Carrier Activation Successful_Hide' },
  activation: { now: 'Device Activation', ...ofNew('Device Activation') },
  prepared: { now: 'Device Activation_Next', ...usual('Device Activation_next', 'Device Activation_Next') },
  formatShown: { now: 'Device_Activation_FormatSD Card', ...usual('Format SD Card') },
  formatConfirmed: {
    now: 'Device_Activation_FormatSD Card_Next',
    ...usual('Format SD Card_next', 'Format SD Card_Next'),
  },
  formatClosed: {
    now: 'Device_Activation_FormatSD Card_Close',
    ...usual('Format SD Card_close', 'Format SD Card_Close'),
  },
  batteryShown: { ...usual('Battery Selection', 'Battery Type'), hasSource: true },
  batteryChosen: usual('Battery Selection_Next', 'Battery Type_Next'),
  powerOn: { now: 'Power On Device', ...usual('Power on Device') },
  powerOnHidden: { now: 'Power On Device_Hide', ...usual('Power on Device_Hide') },
  hintShown: alike('Power On Device_Info Slider'),
  registered: { now: 'Device Activation_Successful', ...usual('Device Registered') },
  registeredHidden: alike('Device Activation_Successful_Hide'),
  registeredNext: usual('Device Registered_next', 'Device Registered_Next'),

  location: { now: 'Set Device Location', ...usual('Edit Device Location') },
  locationConfirmed: {
    now: 'Set Device Location_Confirm',
    ...usual('Edit Device Location_next', 'Edit Device Location_Next'),
  },
  locationBack: {
    now: 'Set Device Location_back',
    ...usual('Edit Device Location_back', 'Edit Device Location_Back'),
  },
  locationSearch: alike('Set Device Location_Search'),
  locationSearch_Clear: alike('Set Device Location_Search_Clear'),
  'locationSearch_No Result Found': alike('Set Device Location_Search_No Result Found'),
  locate: { now: 'Set Device Location_GPS', ...usual('Edit Device Location_GPS') },
  permissionLeft: alike('Set Location_Permission_Cancel'),
  layerChosen: { now: 'Set Device Location_Map Layer Change', ...usual('Edit Device Location_Map Layer Change') },
  layersLeft: { resumed: '*_Edit Device Location_Map Layer Change_Cancel' },
  compassLive: alike('Set Direction_Switch to Live Compass'),
  compassManual: alike('Set Direction_Switch to Manual Compass'),
  directionConfirmed: { now: 'Set Direction_Confirm', ...usual('Edit Device Direction_Confirm') },
  directionBack: { now: 'Set Direction_Back', resumed: '*_Edit Device Direction_Back' },
  directionLeftOut: alike('Set Direction_Continue without Direction'),
  directionDiscard: alike('Set Direction_Skip_Discard Changes'),
  directionDiscardAgreed: alike('Set Direction_Skip_Discard Changes_Discard'),
  directionDiscardCancelled: alike('Set Direction_Skip_Discard Changes_Cancel'),
  directionSkip: skipped(''),
  directionSkipAgreed: skipped('_Skip'),
  directionSkipCancelled: skipped('_Cancel'),
  subscription: { now: 'Subscription', ...usual('Subscription') },
  planChanged: {
    now: 'Subscription_Change Plan',
    ...usual('Subscription_change plan', 'Subscription_Change Plan'),
  },
  planNext: { now: 'Subscription_Next', ...usual('Subscription_next', 'Subscription_Next') },
  /** Sent before the app knows whether a payment card is missing. */
  paymentNext: { resumed: '*_Subscription_Add Method of Payment_Next' },
  planFailed: alike('Subscription Failed'),
  planRetried: alike('Subscription Failed_Try Again'),
  planFailureLeft: alike('Subscription Failed_Cancel'),

  placing: { now: 'Set Location and Direction' },
  importSettings: { now: 'Import Settings' },
  importing: { now: 'Import Settings_Device List_Select Device_Importing' },
  imported: { now: 'Import Settings_Device List_Select Device_Import Completed' },
  importFailed: { now: 'Import Settings_Error' },
  importRetried: { now: 'Import Settings_Error_Try Again' },
  /** The same for the settings of a device that is replaced. */
  copyFailed: alike('Import Settings_Error'),
  copyRetried: alike('Import Settings_Error_Try Again'),
  settingsReset: { now: 'Import Settings_Reset to Default' },
  placeAsked: { now: 'Go to Home_Trigger to Set Location' },
  placeWanted: { now: 'Go to Home_Trigger to Set Location_Set' },
  placeDeclined: { now: 'Go to Home_Trigger to Set Location_Cancel' },
  home: { now: 'Go to Home' },
} satisfies Readonly<Record<string, EventNames>>

export type OnboardingEvent = keyof typeof onboardingEvents

/** What some cards call differently. */
const spellings: Readonly<Record<string, readonly [usual: string, own: string] | undefined>> = {
  'Add to Quarrow Cam': ['Setup Payment', 'Add Method of Payment'],
  'Continue Activation': ['Live View', 'Live view'],
}

/** Names of who goes on from a card that aren't made like the others. Undefined where nothing is told. */
const irregular: Readonly<Record<string, string | undefined>> = {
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

const cardLabels = Object.values(resumeNames)

/** A name as one card says it. Without `*` it is another card's alone, or the same on all cards. */
export function nameOnCard(card: string, name: string | undefined): string | undefined {
  const [usually = '', own = ''] = spellings[card] ?? []
  const said = name?.replace('*', card).replace(usually, own)
  if (said === undefined || cardLabels.some(other => other !== card && said.startsWith(other))) return undefined
  return said in irregular ? irregular[said] : said
}

/** How a question for support goes on. */
export type SupportStep = '' | '_Call' | '_Email' | '_Cancel'

export function codeSupportNames(step: SupportStep): EventNames {
  const now = `IMEI Validation Failed_Contact Support${step}`
  if (step === '_Email') return alike(now)
  const blank = step === '_Call' ? ' ' : ''
  return {
    now,
    scanned: `Scan QR Device Onboarding_Validation Failed Error_Contact Support${step}`,
    typed: `Manual Device Onboarding_Next_${blank}IMEI Validation Fail_Contact Support${step}`,
  }
}

/** What keeps a device from being activated, or that it was before. */
export type DeviceProblem = ActivationProblem | 'cameraAddedToUser'

const problems: Partial<Record<DeviceProblem, string>> = {
  cameraNotFoundOnCarrier: 'Device Not Found On Carrier',
  deviceActivationTimedOut: 'Device Activation_Failed',
  innerError: 'Carrier Activation_Failed',
  carrierStateChanging: 'Carrier Activation_Failed',
  simActivationFailed: 'Carrier Activation_Failed',
  cameraAddedToAnotherUser: 'Device Linked with Another Account',
  cameraAddedToUser: 'Device Already Activated',
}

/** It shows, and what the user does about it. */
export type ProblemStep = '' | '_Try Again' | '_Cancel' | '_View' | '_Ok' | `_Contact Support${SupportStep}`

const already = 'Device Already Activated in Your Account Error_Got It'
const linked = 'Device Linked to Another Account Error'
const scannedProblems: Partial<Record<ProblemStep, string>> = {
  _Cancel: `Scan QR Device Onboarding_Carrier Activation_${linked} _Cancel`,
  '_Contact Support_Call': `Scan QR Device Onboarding_Carrier Activation _${linked}_Customer Support_Call`,
}

/** Only cameras have the newer pages. */
export function problemNames(problem: DeviceProblem, step: ProblemStep, isNewPage: boolean): EventNames {
  if (step === '_Ok') {
    return {
      now: 'Device Already Activated_Ok',
      scanned: `Scan QR Device Onboarding_${already}`,
      typed: `Manual Device Onboarding_Next_${already}`,
    }
  }
  const newer = problems[problem]
  // That the carrier fails is told when it does.
  const isTold = step !== '' || newer !== 'Carrier Activation_Failed'
  if (isNewPage && newer && isTold) return alike(`${newer}${step}`)
  const scanned = scannedProblems[step]
  return {
    ...(scanned && { scanned }),
    ...(step !== '_Contact Support_Email' && { resumed: `*_Device Registration Failed${step}` }),
  }
}
