import { defineTexts } from '../../../kernel/texts'

export const mapWeatherTexts = defineTexts({
  weatherHere: (degrees: string, summary = '') => `Weather here: ${degrees} ${summary}`.trim(),
  weatherOf: (name: string, words: string) => `Weather at ${name}: ${words}`,
  weather: 'Weather',
  readings: 'Readings',

  windAnalysis: 'Wind',
  windError: 'The wind didn’t load',
  windLoading: 'The wind is loading',
  placeClock: '· local time',
  windOverMap: (speed: string, from: string) => `${speed} from the ${from.toLowerCase()}`,
  calm: 'Calm',
  hours: 'Hours',

  weatherForecast: 'Weather over the map',
  weatherAt: (time: string) => `Weather over the map: ${time}. Choose another hour`,
  now: 'Now',
  notLoaded: 'Didn’t load',
  weatherNotLoaded: 'The weather over the map didn’t load',

  satelliteMonth: (month: string) => `Satellite photos from ${month}`,
  chooseMonth: (shown: string) => `${shown}. Choose another month`,
  monthNotLoaded: (month: string) => `${month} didn’t load`,
  monthlySatelliteChipInfo: 'About',
  monthlySatelliteDisclaimerTitle: 'Photos from space',
  monthlySatelliteDisclaimerText:
    'Each month is put together from the clearest photos of its days. A new month is added about a week after it ends.',
})
