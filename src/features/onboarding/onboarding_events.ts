export interface EventNames {
  /** With the newer way of adding devices, whatever the device. */
  readonly now?: string
  /** Behind how the device was found: "Scan QR Device Onboarding - ". */
  readonly before?: string
  /** Behind the word on the card that the user has come from, where that is another one. */
  readonly resumed?: string
}

/** The names stand in the reports since long: they aren't spelled alike. */
export const onboardingEvents = {
  cameraAllowed: { now: 'Access Camera_Accept', before: 'Access Camera_Accept' },
  cameraDenied: { now: 'Access Camera_Cancel', before: 'Access Camera_Cancel' },
  scanned: { now: 'Device Onboarding_Scan QR_Success', before: 'Scan QR_Success' },
  carrierChosen: { now: 'Choose Carrier', before: 'Choose Carrier' },
  simInserted: { now: 'Insert Sim Card_Next', before: 'Insert Sim Card_Next' },
  deviceAdded: { now: 'Add New Device' },
  carrierActivation: { now: 'Carrier Activation' },
  carrierActivated: { now: 'Carrier Activation Successful', before: 'Carrier Activation' },
  activation: { now: 'Device Activation', before: 'Device Activation' },
  prepared: {
    now: 'Device Activation_Next',
    before: 'Device Activation_next',
    resumed: 'Device Activation_Next',
  },
  formatShown: { now: 'Device_Activation_FormatSD Card', before: 'Format SD Card' },
  formatConfirmed: {
    now: 'Device_Activation_FormatSD Card_Next',
    before: 'Format SD Card_next',
    resumed: 'Format SD Card_Next',
  },
  formatClosed: {
    now: 'Device_Activation_FormatSD Card_Close',
    before: 'Format SD Card_close',
    resumed: 'Format SD Card_Close',
  },
  batteryShown: { now: 'Battery Selection', before: 'Battery Selection', resumed: 'Battery Type' },
  batteryChosen: { now: 'Battery Selection_Next', before: 'Battery Selection_Next', resumed: 'Battery Type_Next' },
  powerOn: { now: 'Power On Device', before: 'Power on Device' },
  powerOnHidden: { now: 'Power On Device_Hide', before: 'Power on Device_Hide' },
  registered: { now: 'Device Activation_Successful', before: 'Device Registered' },
  registeredNext: { before: 'Device Registered_next', resumed: 'Device Registered_Next' },
  failed: { now: 'Device Activation_Failed', resumed: 'Device Registration Failed' },
  tryAgain: { now: 'Device Activation_Failed_Try Again', resumed: 'Device Registration Failed_Try Again' },
  support: { now: 'Device Activation_Failed_Contact Support', resumed: 'Device Registration Failed_Contact Support' },
  cancelled: { now: 'Device Activation_Failed_Cancel', resumed: 'Device Registration Failed_Cancel' },
  alreadyActivated: { now: 'Device Already Activated' },
  location: { now: 'Set Device Location', before: 'Edit Device Location' },
  subscription: { now: 'Subscription', before: 'Subscription' },
  planChanged: {
    now: 'Subscription_Change Plan',
    before: 'Subscription_change plan',
    resumed: 'Subscription_Change Plan',
  },
  planNext: { now: 'Subscription_Next', before: 'Subscription_next', resumed: 'Subscription_Next' },
  importSettings: { now: 'Import Settings' },
  imported: { now: 'Import Settings_Device List_Select Device_Import Completed' },
  home: { now: 'Go to Home' },
} satisfies Readonly<Record<string, EventNames>>

export type OnboardingEvent = keyof typeof onboardingEvents
