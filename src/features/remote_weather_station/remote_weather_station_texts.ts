import { defineTexts } from '../../kernel/texts'

export const weatherStationTexts = defineTexts({
  historyError: 'These readings didn’t load',

  temperature: 'Temperature',
  wind: 'Wind',
  gust: 'Gusts',
  average: 'Average',
  windFrom: 'Wind came from',
  windDirection: 'Wind direction',
  humidity: 'Humidity',
  airPressure: 'Air pressure',
  rainFall: 'Rain',
  each: { day: 'Hour', day24h: 'Hour', week: 'Day', month: 'Day', quarter: 'Week' },
  total: 'Total',
  high: 'High',
  low: 'Low',

  /** Explains what a point of a chart stands for. */
  averageWeatherDisclosure: {
    week: 'Each point is the average of an hour.',
    month: 'Each point is the average of a day.',
    quarter: 'Each point is the average of a week.',
  },
  directionsDisclosure: 'The longer a slice, the more often the wind came from there.',
  rainDisclosure: {
    week: 'Each bar is the rain of a day.',
    month: 'Each bar is the rain of a day.',
    quarter: 'Each bar is the rain of a week.',
  },
})
