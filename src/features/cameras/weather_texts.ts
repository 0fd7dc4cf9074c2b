import { defineTexts } from '../../kernel/texts'

export const weatherTexts = defineTexts({
  expand: (name: string) => `What ${name} measures`,
  windSpeed: 'Wind',
  moonPhase: 'Moon',
  precipitation: 'Humidity',
  airPressure: 'Air pressure',
  rainfall: 'Rain',
  weatherRange: 'Lowest and highest today',
  unknown: '-',
  calm: 'Calm',
  moonPhases: {
    newMoon: 'New moon',
    waxingCrescent: 'Waxing crescent',
    firstQuarter: 'First quarter',
    waxingGibbous: 'Waxing gibbous',
    fullMoon: 'Full moon',
    waningGibbous: 'Waning gibbous',
    lastQuarter: 'Last quarter',
    waningCrescent: 'Waning crescent',
  },
})
