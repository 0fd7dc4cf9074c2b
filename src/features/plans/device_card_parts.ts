import { distinctUntilChanged, map } from 'rxjs'
import { LocalCamerasUseCase } from '../../domain/devices/local_cameras_use_case'
import { findReplacementOf } from '../../domain/devices/replaced_devices'
import type { DeviceCardPart } from '../../domain/home/device_card_part'
import { needsPlanAction, PlanButton } from './plan_button'

export const deviceCardParts: readonly DeviceCardPart[] = [
  {
    place: 'button',
    key: 'plan',
    // Devices that have been replaced by another don't need a plan.
    isShown: (camera, { get }) =>
      needsPlanAction(camera) && !findReplacementOf(get(LocalCamerasUseCase).cameras.records.value, camera),
    changes: get =>
      get(LocalCamerasUseCase).cameras.records.pipe(
        map(all => all?.flatMap(each => each.activeDeviceReplacement?.status ?? []).join()),
        distinctUntilChanged(),
      ),
    Content: PlanButton,
  },
]
