import { distinctUntilChanged, map } from 'rxjs'
import { findReplacementDevice } from '../../domain/devices/replaced_devices'
import { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import type { DeviceCardButtonOrNotice } from '../../domain/home/device_card_button_or_notice'
import { FixPlanProblemButton, hasPlanProblem } from './plan_button'

export const deviceCardButtonsAndNotices: readonly DeviceCardButtonOrNotice[] = [
  {
    place: 'button',
    key: 'plan',
    // Devices that have been replaced by another don't need a plan.
    isShown: (camera, { get }) =>
      hasPlanProblem(camera) && !findReplacementDevice(get(LocalCamerasUseCase).cameras.records.value, camera),
    changes: get =>
      get(LocalCamerasUseCase).cameras.records.pipe(
        map(all => all?.flatMap(each => each.activeDeviceReplacement?.status ?? []).join()),
        distinctUntilChanged(),
      ),
    Content: FixPlanProblemButton,
  },
]
