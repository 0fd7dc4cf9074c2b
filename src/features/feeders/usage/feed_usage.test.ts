import { expect, it } from 'vitest'
import { AppCameraModel } from '../../../models/camera/app_camera_model'
import { calculateRunningTotals } from '../../../widgets/charts/chart_scale'
import { calculateFeedUsage } from './feed_usage'
import { FeedUsageBloc } from './feed_usage_bloc'

const date = (text: string) => Temporal.PlainDate.from(text)

it('adds up the dispensed feed of each day in the feeder’s time zone', () => {
  const { values } = calculateFeedUsage('week', date('2024-05-13'), [
    { when: '2024-05-13T23:30:00.000-05:00', consumpion: 2 },
    { when: '2024-05-15T00:10:00.000-05:00', consumpion: 1 },
    { when: '2024-05-15T18:00:00.000-05:00', consumpion: 0.5 },
    { when: '2024-05-20T00:00:00.000-05:00', consumpion: 9 },
    { when: 'soon', consumpion: 9 },
  ])
  expect(values).toEqual([2, undefined, 1.5, undefined, undefined, undefined, undefined])
  expect(calculateRunningTotals(values).slice(0, 3)).toEqual([2, undefined, 3.5])
})

it('splits a day into hours', () => {
  const { values } = calculateFeedUsage('day', date('2024-05-13'), [
    { when: '2024-05-13T06:30:00.000-05:00', consumpion: 2 },
  ])
  expect([values.length, values.indexOf(2)]).toEqual([24, 6])
})

it('shows a whole week and the ones before it if the day of the feeder’s setup can’t be loaded', async () => {
  const feeder = AppCameraModel.parse({ id: 'F', cloudId: 9, imei: '1', name: 'Oak Flat', email: '' })
  const cloud = { send: async () => ({ feedUsages: [] }) as never }
  const bloc = new FeedUsageBloc(feeder, cloud, { loadOnboardingDate: async () => undefined })
  await bloc.loadFirstDay()
  const pages = bloc.usage.pages.value
  expect([pages.range(0).days, pages.lastPage > 0]).toEqual([7, true])
  bloc.dispose()
})
