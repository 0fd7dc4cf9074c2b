import { defineTexts } from '../../kernel/texts'

export const weatherValueTexts = defineTexts({
  moonPhase: {
    newMoon: 'New moon',
    waxingCrescent: 'Waxing crescent',
    firstQuarter: 'First quarter',
    waxingGibbous: 'Waxing gibbous',
    fullMoon: 'Full moon',
    waningGibbous: 'Waning gibbous',
    lastQuarter: 'Last quarter',
    waningCrescent: 'Waning crescent',
  },
  pressureTendency: { rising: 'Rising', steady: 'Steady', falling: 'Falling', unknown: '' },
})
