/*
 * Checks with fake timers when the bloc asks the cloud about a device: not before `watch()`, then
 * at each interval, and no more once the activation has ended.
 */
import { BehaviorSubject } from 'rxjs'
import { afterEach, expect, it, vi } from 'vitest'
import { AppCameraModel } from '../../models/camera/app_camera_model'
import { CameraModel } from '../../models/camera/camera_model'
import { createLocalCamerasUseCaseForTests } from '../../testing/test_local_cameras'
import { CameraActivationBloc } from './camera_activation_bloc'

afterEach(() => vi.useRealTimers())

it('polls a device during its activation while a page shows it', async () => {
  vi.useFakeTimers()
  const devices = createLocalCamerasUseCaseForTests()
  const record = { cloudId: 1, imei: '1', name: 'a', email: '', activationState: 'active', simState: 'activated' }
  // 'settled' is never polled, so the calls counted below are all for 'new'.
  devices.cameras.setCached([
    AppCameraModel.parse({ ...record, id: 'settled' }),
    AppCameraModel.parse({ ...record, id: 'new', activationState: 'onboarding' }),
  ])
  let lifecycleState = 'Onboarding'
  const send = vi.fn(async () =>
    CameraModel.parse({
      deviceId: 1,
      physicalDeviceIdentifier: 'new',
      name: 'a',
      lifecycleState,
      simStatus: 'Activated',
    }),
  )
  // Stands in for the reload that writes the new state into the local list. Without this change
  // 'new' would still count as activating and the polling would go on.
  const refreshItem = vi.fn(async (id: string) => {
    devices.cameras.change(id, () => ({ activationState: 'active' }))
    return true
  })
  const lifeCycle = { state: new BehaviorSubject('resumed') }
  const bloc = new CameraActivationBloc({ send } as never, devices, { refreshItem }, lifeCycle as never)
  await vi.advanceTimersByTimeAsync(20_000)
  expect(send).not.toHaveBeenCalled()
  bloc.watch()
  await vi.advanceTimersByTimeAsync(10_000)
  // The first poll comes at once, the next ones after 5 and 10 seconds: three requests.
  expect([send.mock.calls.length, refreshItem.mock.calls.length]).toEqual([3, 0])
  lifecycleState = 'Active'
  await vi.advanceTimersByTimeAsync(30_000)
  // The poll at 15 seconds is the fourth. It finds the device active and reloads it, and the
  // remaining time brings no further request.
  expect([send.mock.calls.length, refreshItem.mock.calls]).toEqual([4, [['new']]])
  bloc.dispose()
  devices.dispose()
})
