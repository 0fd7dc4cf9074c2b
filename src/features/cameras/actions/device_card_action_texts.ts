/*
 * Holds the wording for the card's quick connect and firmware buttons, from the button label
 * through the question to the outcome. Fixed wording is a plain string, while sentences about one
 * camera are functions that take its name. The success messages speak of the next sync, because at
 * that point the request has been made but the camera hasn't acted on it.
 */
import { defineTexts } from '../../../kernel/texts'

export const deviceCardActionTexts = defineTexts({
  expand: (name: string) => `What ${name} can do`,
  camerasOnDemand: 'Capture now',
  quickConnectTitle: 'Turn on quick connect?',
  quickConnectMessage: 'The camera stays reachable all the time. Its battery runs down sooner.',
  turnOn: 'Turn on',
  // With the name "Barn", this gives "Barn turns on quick connect at its next sync."
  onDemandSuccessful: (name: string) => `${name} turns on quick connect at its next sync.`,
  quickConnectFailed: (name: string) => `${name} wasn’t changed. Try again.`,
  onDemandType: {
    photo: 'Photo',
    video: 'Video',
    photo360: '360° photo',
    photo180: '180° photo',
  },
  camerasQuickConnect: 'Which way?',
  camerasOnDemandZoneTip: 'Pick the side you want to see.',
  onDemandOr: 'or all around',

  updateFirmware: 'Update',
  updateTitle: 'Update this camera?',
  updateMessage: (name: string) => `${name} gets new firmware. It may take no photos until that’s done.`,
  updateNeedsBattery: (name: string) => `${name}’s battery is too low for an update. Replace it first.`,
  updateAsked: (name: string) => `${name} updates at its next sync.`,
  updateFailed: (name: string) => `${name} didn’t get your request to update. Try again.`,
})
