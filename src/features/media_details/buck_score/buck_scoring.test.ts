import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { CloudProvider } from '../../../cloud/cloud_provider'
import { Gatekeeper } from '../../../diagnostics/feature_flags/gatekeeper'
import type { LocalCamerasUseCase } from '../../../domain/devices/stored_on_phone/local_cameras_use_case'
import { AppFailure } from '../../../kernel/failure'
import { GalleryItemModel } from '../../../models/gallery/gallery_item_model'
import { expectNoResourceLeaks } from '../../../testing/expect_no_leaks'
import { splitIntoEighths } from './buck_score_rules'
import { BuckScoringBloc } from './buck_scoring_bloc'
import { BuckScoringUseCase } from './buck_scoring_use_case'

const tag = { name: 'White Tail Buck' }
const photo = (more: object = {}) =>
  GalleryItemModel.parse({
    imageGuid: 'a',
    deviceId: 7,
    type: 'CameraPhoto',
    imageSource: 'Device',
    imageUrls: [],
    imageTags: [tag],
    animalRecognitionResults: [{ coordinates: [], tag }],
    ...more,
  })
const scoring = (scoreRecognitionStatus: string) =>
  photo({ animalRecognitionResults: [{ coordinates: [], tag, scoreRecognitionStatus }] })

/** Responds with each status in turn, then repeats the last one. */
class FakeCloud {
  estimate: string | AppFailure = 'InProgress'
  statuses: (string | AppFailure)[] = ['InProgress']
  readonly requests: string[] = []

  send = (async ({ path }: { path: string }) => {
    const about = path.split('/').at(-1) === '42' ? 'estimate' : (path.split('/').at(-1) ?? '')
    this.requests.push(about)
    const next =
      about === 'estimate' ? this.estimate : this.statuses.length > 1 ? this.statuses.shift() : this.statuses[0]
    if (about !== 'score' && next instanceof AppFailure) throw next
    return about === 'score' ? { status: 'completed', result: {}, canReScore: true } : { status: next }
  }) as CloudProvider['send']
}

const untilTestEnds = expectNoResourceLeaks()
let cloud: FakeCloud
let bloc: BuckScoringBloc
const events: string[] = []
const phase = () => bloc.states.value.get('a')?.phase

beforeEach(() => {
  vi.useFakeTimers()
  cloud = new FakeCloud()
  const devices = { cameras: { find: () => undefined } } as unknown as LocalCamerasUseCase
  const gatekeeper = new Gatekeeper()
  gatekeeper.install(new Map([['buck_scoring', true]]))
  const scores = new BuckScoringUseCase(cloud, { getStoredUserId: async () => 42 }, devices)
  bloc = untilTestEnds(new BuckScoringBloc(scores, gatekeeper))
  events.length = 0
  bloc.events.subscribe(({ about }) => events.push(about))
})
afterEach(() => {
  vi.useRealTimers()
})

it('loads a finished score at once', async () => {
  cloud.estimate = 'completed'
  await bloc.score(photo())
  expect(cloud.requests).toEqual(['estimate', 'score'])
  expect([phase(), events]).toEqual(['scored', ['completed']])
})

it('polls for about three minutes despite failed requests, and then gives up', async () => {
  cloud.estimate = 'notStarted'
  cloud.statuses = [new AppFailure('unreachable', 'no signal'), 'unknown', 'inProgress']
  const startedAt = Date.now()
  void bloc.score(photo())
  // A second tap doesn't start another scoring.
  void bloc.score(photo())
  await vi.advanceTimersByTimeAsync(300_000)
  expect(cloud.requests.filter(about => about === 'status')).toHaveLength(36)
  expect(cloud.requests.filter(about => about === 'estimate')).toHaveLength(1)
  expect([phase(), events, Date.now() - startedAt >= 175_000]).toEqual(['idle', ['failed'], true])
})

it('keeps the previous score if a recalculation fails, and reports that the photo has to show a single buck', async () => {
  cloud.estimate = 'completed'
  await bloc.score(photo())
  cloud.estimate = new AppFailure('refused', 'no', { code: 'BuckScoringSingleBuckRequired' })
  await bloc.score(photo(), { isAnew: true })
  expect([phase(), events]).toEqual(['scored', ['completed', 'singleBuckNeeded']])
})

it('resumes a scoring in progress, until the photo loses its buck tag', async () => {
  void bloc.syncWithItem(scoring('InProgress'))
  await vi.advanceTimersByTimeAsync(6000)
  expect(bloc.offerFor(photo(), bloc.states.value.get('a'))).toBe('analyzing')
  await bloc.syncWithItem(photo({ imageTags: [] }))
  cloud.statuses = ['completed']
  // The app has stopped waiting for the first scoring. This must not end the wait for the second one.
  void bloc.syncWithItem(scoring('InProgress'))
  await vi.advanceTimersByTimeAsync(60_000)
  expect([phase(), events]).toEqual(['scored', ['completed']])
})

it.each([
  ['a buck', photo(), 'getScore'],
  ['a scored buck', scoring('Completed'), 'viewScore'],
  ['a doe', photo({ imageTags: [] }), 'hidden'],
  ['a buck that was tagged by the user, but not recognized', photo({ animalRecognitionResults: [] }), 'hidden'],
  ['a buck on a video', photo({ type: 'CameraVideo' }), 'hidden'],
])('offers the right action for %s', (_, item, offer) => {
  expect(bloc.offerFor(item, undefined)).toBe(offer)
})

it.each([
  [150.9375, 151, 0],
  [150.5, 150, 4],
  [9.97, 10, 0],
  [3.0625, 3, 1],
  [-1, 0, 0],
  [undefined, 0, 0],
])('shows %s inches as %i and %i eighths', (inches, whole, eighths) => {
  expect(splitIntoEighths(inches)).toEqual({ whole, eighths })
})
