import { defineTexts } from '../../kernel/texts'
import { weatherValueTexts as moonAndBarometer } from '../../models/gallery/weather_texts'

export const weatherStationReadingTexts = defineTexts({
  expand: (name: string) => `What ${name} measures`,
  openDetails: (name: string) => `Readings from ${name}`,
  windSpeed: 'Wind',
  moonPhase: 'Moon',
  precipitation: 'Humidity',
  airPressure: 'Air pressure',
  rainfall: 'Rain',
  weatherRange: 'Lowest and highest of the day',
  measured: (time: string) => `Measured ${time}`,
  weatherEmptyState: 'No readings yet',
  unknown: '-',
  calm: 'Calm',
  moonPhases: moonAndBarometer.moonPhase,
})
