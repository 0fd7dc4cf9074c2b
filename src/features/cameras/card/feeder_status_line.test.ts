import { expect, it } from 'vitest'
import { AppCameraModel } from '../../../models/camera/app_camera_model'
import { ChangedEvent } from '../../../models/camera/device_status_changes'
import { getPhotoOrVideoRequestStatusLabel } from '../../../widgets/photo_or_video_requests/on_demand_widget'
import { getFeederStatus } from './feeder_status_line'

const feeder = AppCameraModel.parse({ id: '527_9', model: 527, cloudId: 9, imei: '1', name: 'Oak Flat', email: '' })
const statusWith = (events: readonly ChangedEvent[], more: Partial<AppCameraModel> = {}) =>
  getFeederStatus(
    { ...feeder, feederDeviceState: 'connected', ...more },
    { events, calibration: undefined, feedingRequest: undefined },
  )

it('shows each problem that a feeder can report, even before its first calibration', () => {
  const reports = ChangedEvent.members.filter(event => event.startsWith('feeder') || event === 'emptyFeedLevel')
  expect(reports).toHaveLength(8)
  for (const event of reports) {
    expect(statusWith([event])?.kind, event).toBe('problem')
    expect(statusWith([event], { isCalibrated: false, hasSubscription: true })?.kind, event).toBe('problem')
  }
})

it('shows the current activity before problems, and ignores an empty hopper that was refilled', () => {
  expect(statusWith(['feederMotorJam'], { feederDeviceState: 'feeding' })?.kind).toBe('inProgress')
  expect(statusWith(['emptyFeedLevel'], { feedLevel: 100 })).toBeUndefined()
})

it('leaves the line to the missing plan if the feeder has none, except while it’s still feeding', () => {
  const withoutPlan = { isPlanKnown: true, hasSubscription: false, onDemandState: 'onDemandPending' } as const
  expect(statusWith(['feederMotorJam'], withoutPlan)).toBeUndefined()
  expect(statusWith([], { ...withoutPlan, feederDeviceState: 'feeding' })?.kind).toBe('inProgress')
})

it('doesn’t claim that a device is still busy if its state is hours old', () => {
  const receivedAgo = (hours: number) => ({ activityReceivedAt: Date.now() - hours * 3_600_000 })
  for (const [feederDeviceState, onDemandState] of [['feeding'], ['connected', 'onDemandPending']] as const) {
    expect(statusWith([], { feederDeviceState, onDemandState, ...receivedAgo(0.9) })).toBeDefined()
    expect(statusWith([], { feederDeviceState, onDemandState, ...receivedAgo(1) })).toBeUndefined()
  }
  const photoStatus = (hours: number) =>
    getPhotoOrVideoRequestStatusLabel({ onDemandState: 'photoUploaded', ...receivedAgo(hours) }, undefined)?.text
  expect([photoStatus(0.9), photoStatus(1)]).toEqual(['Just came in', undefined])
})
