import { defineTexts } from '../../kernel/texts'
import { weatherValueTexts as moonAndBarometer } from '../../models/gallery/weather_texts'

export const weatherTexts = defineTexts({
  weather: 'Weather',
  weatherError: 'The weather didn’t load',
  unknown: '–',
  weatherFeelsLike: (degrees: string) => `Feels like ${degrees}`,
  highAndLow: (high: string, low: string) => `High ${high}, low ${low}`,
  wind: 'Wind',
  windFrom: (direction: string) => `From the ${direction.toLowerCase()}`,
  pressure: 'Air pressure',
  trend: moonAndBarometer.pressureTendency,
  weatherSunrise: 'Sunrise',
  weatherSunset: 'Sunset',

  placeClock: 'This place is in another time zone. All times are local.',

  weatherHourly: 'By the hour',
  days: 'Days',
  weatherTomorrow: 'Tomorrow',
  sky: 'Sky and temperature',
  rain: 'Chance of rain',
  humidity: 'Humidity',

  weatherThisWeek: 'Coming days',
  chanceOfRain: (percent: string) => `${percent} chance of rain`,

  weatherMoonPhases: 'Moon',
  weatherNoMoonData: 'There’s no moon data for this place',
  weatherIllumination: (percent: string) => `${percent} lit`,
  weatherMoonrise: 'Moonrise',
  weatherMoonset: 'Moonset',
  weatherOverhead: 'Overhead',
  weatherUnderfoot: 'Underfoot',
  moonPhase: moonAndBarometer.moonPhase,

  gusts: (speed: string) => `Gusts of ${speed}`,
  visibility: 'Visibility',

  rainError: 'The rain didn’t load',
  rainInfo: {
    last24h: 'Last 24 hours',
    next72h: 'Next 3 days',
    yearToDate: 'This year',
    rangePast: 'Chosen days, so far',
    rangeFuture: 'Chosen days, ahead',
    tenYearAverage: '10-year average',
    thirtyYearAverage: '30-year average',
  },
})
