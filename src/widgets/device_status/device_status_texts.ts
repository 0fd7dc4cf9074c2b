import { defineTexts } from '../../kernel/texts'

export const deviceStatusTexts = defineTexts({
  signal: {
    excellent: 'Excellent signal',
    good: 'Good signal',
    fair: 'Fair signal',
    poor: 'Poor signal',
    none: 'No signal',
  },
  battery: (level: string) => `Battery ${level}`,
  meterBattery: (level: string) => `Feed sensor battery ${level}`,
  hopper: (level: string) => `Hopper ${level} full`,
  hopperUnknown: 'Feed level unknown',
})
