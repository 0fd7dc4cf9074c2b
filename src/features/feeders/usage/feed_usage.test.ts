import { expect, it } from 'vitest'
import { runningTotal } from '../../../widgets/charts/chart_scale'
import { usageOfPeriod } from './feed_usage'

const date = (text: string) => Temporal.PlainDate.from(text)

it('gives each day what the feeder has thrown by its own clock, and adds it up', () => {
  const { values } = usageOfPeriod('week', date('2024-05-13'), [
    { when: '2024-05-13T23:30:00.000-05:00', consumpion: 2 },
    { when: '2024-05-15T00:10:00.000-05:00', consumpion: 1 },
    { when: '2024-05-15T18:00:00.000-05:00', consumpion: 0.5 },
    { when: '2024-05-20T00:00:00.000-05:00', consumpion: 9 },
    { when: 'soon', consumpion: 9 },
  ])
  expect(values).toEqual([2, undefined, 1.5, undefined, undefined, undefined, undefined])
  expect(runningTotal(values).slice(0, 3)).toEqual([2, undefined, 3.5])
})

it('parts a day into its hours', () => {
  const { values } = usageOfPeriod('day', date('2024-05-13'), [
    { when: '2024-05-13T06:30:00.000-05:00', consumpion: 2 },
  ])
  expect([values.length, values.indexOf(2)]).toEqual([24, 6])
})
