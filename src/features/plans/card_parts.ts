import { distinctUntilChanged, map } from 'rxjs'
import { LocalCamerasUseCase } from '../../domain/devices/local_cameras_use_case'
import { successorOf } from '../../domain/devices/moving_data'
import type { CardPart } from '../../domain/home/card_part'
import { needsPlan, PlanButton } from './plan_button'

export const cardParts: readonly CardPart[] = [
  {
    place: 'button',
    key: 'plan',
    // Devices that have been replaced by another don't need a plan.
    isShown: (camera, { get }) =>
      needsPlan(camera) && !successorOf(get(LocalCamerasUseCase).cameras.records.value, camera),
    changes: get =>
      get(LocalCamerasUseCase).cameras.records.pipe(
        map(all => all?.flatMap(each => each.activeDeviceReplacement?.status ?? []).join()),
        distinctUntilChanged(),
      ),
    Content: PlanButton,
  },
]
