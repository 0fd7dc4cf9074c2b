import { defineTexts } from '../../../kernel/texts'

export const feederCardTexts = defineTexts({
  openPlanner: (name: string) => `Feeding for ${name}`,
  feedNow: 'Feed now',
  refill: 'Refill',
  usage: 'Feed usage',
  calibrate: 'Calibrate',
  continueCalibration: 'Continue calibration',
  busy: (name: string) => `${name} is busy right now. Try again when it’s done.`,
  noSignal: (name: string) => `${name} has no signal right now. Try again when it’s back.`,
  noMotor: (name: string) => `${name} can’t find its motor. Check the cable, then try again.`,
  updating: (name: string) => `${name}’s firmware update isn’t done yet. Try again later.`,
  updateFirmware: 'Update firmware',
  updateQuestion: {
    title: 'Update this feeder?',
    message: 'It may not feed until that’s done. Then you can calibrate it.',
    action: 'Update',
  },
  updateNeedsBattery: (name: string) => `${name}’s battery is too low for an update. Charge it first.`,
  updateAsked: (name: string) => `${name} updates at its next sync.`,
  updateFailed: (name: string) => `${name} won’t update yet. Try again.`,
  batteryTooLow: (name: string) => `${name}’s battery is too low to feed. Charge it first.`,
})
