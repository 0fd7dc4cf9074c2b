import { defineTexts } from '../../../kernel/texts'
import { weatherTexts as moonAndBarometer } from '../../../models/gallery/weather_texts'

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
  moonPhases: moonAndBarometer.moonPhase,
})
