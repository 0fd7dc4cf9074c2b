import { defineTexts } from '../../kernel/texts'
import { weatherTexts as moonAndBarometer } from '../../models/gallery/weather_texts'

export const weatherTexts = defineTexts({
  weather: 'Weather',
  weatherError: 'The weather didn’t load',
  unknown: '-',
  weatherFeelsLike: (degrees: string) => `Feels like ${degrees}`,
  highAndLow: (high: string, low: string) => `High ${high}, low ${low}`,
  wind: 'Wind',
  windFrom: (direction: string) => `From the ${direction.toLowerCase()}`,
  pressure: 'Air pressure',
  trend: moonAndBarometer.pressureTendency,
  weatherSunrise: 'Sunrise',
  weatherSunset: 'Sunset',

  weatherHourly: 'By the hour',
  days: 'Days',
  weatherTomorrow: 'Tomorrow',
  sky: 'Sky and temperature',
  rain: 'Chance of rain',
  humidity: 'Humidity',

  weatherThisWeek: 'This week',
  chanceOfRain: (percent: string) => `${percent} chance of rain`,

  weatherMoonPhases: 'Moon',
  weatherNoMoonData: 'Nothing is known of the moon here',
  weatherIllumination: (percent: string) => `${percent} lit`,
  weatherMoonrise: 'Moonrise',
  weatherMoonset: 'Moonset',
  weatherOverhead: 'Overhead',
  weatherUnderfoot: 'Underfoot',
  moonPhase: moonAndBarometer.moonPhase,
})
