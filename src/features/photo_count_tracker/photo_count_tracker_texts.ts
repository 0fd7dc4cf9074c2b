import { defineTexts } from '../../kernel/texts'

export const photoCountTrackerTexts = defineTexts({
  title: 'Photo tracker',
  overview: 'Overview',
  filter: 'Filter',
  total: (count: string) => `${count} ${count === '1' ? 'photo' : 'photos'}`,
  photos: 'Photos',
  failed: 'The photo counts didn’t load',
  overviewFailed: 'The overview didn’t load. Try again.',
  empty: 'No photos here.',
  emptyFiltered: 'No photos here match the filter.',
  older: 'Swipe to look further back.',
  tips: {
    graph: 'Tap a chart to see its numbers.',
    table: 'Tap the numbers to see the chart again.',
  },
  showTable: (title: string) => `${title}: show numbers`,
  showGraph: (title: string) => `${title}: show chart`,

  sections: {
    perDay: 'Time',
    sunPhase: 'Sun',
    direction: 'Camera direction',
    windDirection: 'Wind direction',
    temperature: 'Temperature',
    moonPhase: 'Moon',
  },
  columns: {
    perDay: { hours: 'Hours', days: 'Days' },
    sunPhase: 'Sun',
    direction: 'Camera faced',
    windDirection: 'Wind from',
    temperature: (unit: string) => `Temperature, ${unit}`,
    moonPhase: 'Moon',
  },
  moonNote: 'The moon changes slowly. Look at three months to compare its phases.',
  sunPhases: { dawn: 'Dawn', daytime: 'Daytime', dusk: 'Dusk', night: 'Night' },

  overviewTitle: 'Most photos',
  overviewItems: {
    perDay: { hours: 'Hour', days: 'Day' },
    sunPhase: 'Sun',
    direction: 'Camera direction',
    windDirection: 'Wind direction',
    temperature: 'Temperature',
    moonPhase: 'Moon',
  },
})
