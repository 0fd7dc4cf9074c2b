/*
 * Feeds hand-made statistics with fixed times to the metrics, without a timer or a connection, and
 * checks the histories and lifetimes that come out. It also checks how durations are written as
 * text, with days, hours and a minus sign.
 */
import { expect, it } from 'vitest'
import { formatTimeSpan } from '../../../models/camera/time_span'
import { LiveViewMetrics } from './live_view_metrics'

it('records the changes of a connection', () => {
  const metrics = new LiveViewMetrics()
  const at = (second: number) => new Date(2026, 4, 1, 12, 0, second)
  const video = (bytesReceived: number) => ({ id: 'V', type: 'inbound-rtp', kind: 'video', bytesReceived })
  const pair = (state: string) => ({ id: 'P', type: 'candidate-pair', state })
  metrics.sample([video(1000), pair('in-progress')], at(0))
  metrics.sample([video(3000), pair('succeeded')], at(2))
  // The byte counter falls from 3000 to 500 here, which would give a negative bitrate, so the code
  // adds no entry for this second.
  metrics.sample([video(500), pair('succeeded')], at(3))
  metrics.sample([pair('succeeded')], at(4))
  const { inboundRtpVideos, candidatePairs } = metrics.toJson().rtcStats
  expect(inboundRtpVideos).toMatchObject([
    {
      bitrateChanges: { '2026-05-01T12:00:00.000': 0, '2026-05-01T12:00:02.000': 8000 },
      lifetime: { appear: '2026-05-01T12:00:00.000', disappear: '2026-05-01T12:00:04.000' },
    },
  ])
  expect(Object.values(candidatePairs[0]?.stateChanges as object)).toEqual(['in-progress', 'succeeded'])
})

it.each([
  [299, '00:04:59'],
  [90_061, '1.01:01:01'],
  [-59, '-00:00:59'],
])('formats %i seconds as %s', (seconds, text) => {
  expect(formatTimeSpan(seconds)).toBe(text)
})
