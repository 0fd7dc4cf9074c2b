import { defineTexts } from '../../../kernel/texts'

export const feederCardTexts = defineTexts({
  openPlanner: (name: string) => `Feeding of ${name}`,
  feedNow: 'Feed now',
  refill: 'Refill',
  usage: 'Feed usage',
  calibrate: 'Calibrate',
  continueCalibration: 'Continue calibration',
  batteryTooLow: (name: string) => `${name} has too little battery to feed. Charge or replace it first.`,
})
