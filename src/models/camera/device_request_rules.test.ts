import { describe, expect, it } from 'vitest'
import { AppCameraModel } from './app_camera_model'
import { canRequestFeeding, hasFeedingPlanner, isHopperEmpty, needsFirstCalibration } from './feeder_request_rules'
import { canRequestPhotos, isReadyForPhotoOrVideoRequest } from './photo_and_video_request_rules'

const device = (model: number, more: object) =>
  AppCameraModel.parse({
    ...{ id: `${model}_1`, model, cloudId: 1, imei: '1', name: 'Creek', email: '' },
    ...{ activationState: 'active', simState: 'activated', ...more },
  })

const running = { isPlanKnown: true, hasSubscription: true }
const pausedOrMissing = { isPlanKnown: true, hasSubscription: false }
const notLoaded = {}
const owner = {}
const canEdit = { isForeign: true, myAccessRights: 'fullRights' }
const canView = { isForeign: true, myAccessRights: 'viewOnly' }

describe.each([
  ['the owner', owner],
  ['a person with “Can edit”', canEdit],
])('%s', (_, rights) => {
  it.each([
    ['with a running plan', running, true],
    ['without a running plan', pausedOrMissing, false],
    ['whose plan isn’t loaded yet', notLoaded, true],
  ])('can control a device %s: %s', (_, plan, isAllowed) => {
    expect(canRequestPhotos(device(503, { ...rights, ...plan }))).toBe(isAllowed)
    const feeder = device(527, { ...rights, ...plan })
    expect([hasFeedingPlanner(feeder), canRequestFeeding(feeder)]).toEqual([isAllowed, isAllowed])
  })

  it('has to calibrate a new feeder before it can feed', () => {
    const uncalibrated = device(527, { ...rights, ...running, isCalibrated: false })
    expect([needsFirstCalibration(uncalibrated), canRequestFeeding(uncalibrated)]).toEqual([true, false])
  })
})

it('lets a person with “Can view” only look at the feeding programs', () => {
  expect(canRequestPhotos(device(503, canView))).toBe(false)
  const feeder = device(527, { ...canView, isCalibrated: false })
  expect([hasFeedingPlanner(feeder), canRequestFeeding(feeder), needsFirstCalibration(feeder)]).toEqual([
    true,
    false,
    false,
  ])
})

it.each([
  ['onDemandEnabled', [true, true]],
  ['photoRequested', [false, true]],
  ['off', [false, false]],
] as const)('accepts that a camera is busy for an hour after the phone has heard so: %s', (onDemandState, expected) => {
  const isReadyAfter = (hours: number) =>
    isReadyForPhotoOrVideoRequest({ onDemandState, activityReceivedAt: Date.now() - hours * 3_600_000 })
  expect([isReadyAfter(0.9), isReadyAfter(1)]).toEqual(expected)
})

it('believes that a hopper is empty until the measured level shows a refill', () => {
  const levels = [undefined, 0, 3, 20, 21, 80]
  expect(levels.filter(feedLevel => isHopperEmpty({ feedLevel }, ['emptyFeedLevel']))).toEqual([undefined, 0, 3, 20])
  expect(levels.filter(feedLevel => isHopperEmpty({ feedLevel }, []))).toEqual([])
})
