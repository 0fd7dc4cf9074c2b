import { defineTexts } from '../../kernel/texts'

/** The moon and the barometer, as people speak of them. */
export const weatherTexts = defineTexts({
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
