import { BehaviorSubject, combineLatest } from 'rxjs'
import { DisposableResources } from '../../kernel/disposables'
import { provideWhileSignedIn } from '../../kernel/scope'
import type { ObservableValue } from '../../kernel/state'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { CameraGroupModel } from '../../models/camera/camera_group_model'
import { deviceTypeOf } from '../../models/camera/device_kind'
import type { CameraGroupInGalleryFilter, CameraInGalleryFilter, FilterModel } from '../../models/gallery/filter_model'
import { isDeepEqual } from '../../utils/is_deep_equal'
import { combineCamerasAndGroups } from '../devices/cameras_and_selected_groups'
import { LocalCamerasUseCase } from '../devices/stored_on_phone/local_cameras_use_case'

/**
 * The cameras and groups that users can select in a filter. Undefined until they are loaded. An empty list means that
 * there are none.
 */
export interface SelectableCamerasAndGroups {
  readonly cameras: readonly CameraInGalleryFilter[] | undefined
  /** Cameras without a group are in an additional group. */
  readonly groups: readonly CameraGroupInGalleryFilter[] | undefined
}

/** Provides the cameras and groups that the user can filter by. */
export class FilterUseCase {
  static readonly provided = provideWhileSignedIn(get => new FilterUseCase(get(LocalCamerasUseCase)))

  readonly #options = new BehaviorSubject<SelectableCamerasAndGroups>({ cameras: undefined, groups: undefined })
  readonly #disposables = new DisposableResources()

  constructor(devices: LocalCamerasUseCase) {
    const lists = [devices.cameras.records.pipe(), devices.groups.records.pipe()] as const
    this.#disposables.add(
      combineLatest(lists).subscribe(([devices, groups]) => {
        const options = createOptions(devices, groups)
        // Device records change often, for example with each new battery level. Only emit if the cameras and groups
        // that the filter offers have changed.
        if (!isDeepEqual(options, this.#options.value)) this.#options.next(options)
      }),
    )
  }

  get options(): ObservableValue<SelectableCamerasAndGroups> {
    return this.#options
  }

  dispose(): void {
    this.#disposables.dispose()
  }
}

function createOptions(
  devices: readonly AppCameraModel[] | undefined,
  groups: readonly CameraGroupModel[] | undefined,
): SelectableCamerasAndGroups {
  const active = devices?.filter(
    ({ activationState, model }) => activationState === 'active' && deviceTypeOf(model) === 'camera',
  )
  return {
    cameras: active?.map(({ id, name, isForeign }) => ({ id, name, isForeign })),
    groups: active && groups && combineCamerasAndGroups(active, groups, []).allGroups,
  }
}

/**
 * Removes deleted cameras and groups from the filter and updates the names and members of the remaining ones. Returns
 * the same object if nothing has changed.
 */
export function syncFilterWithCamerasAndGroups(
  filter: FilterModel,
  { cameras, groups }: SelectableCamerasAndGroups,
): FilterModel {
  const update = <T extends { readonly id: unknown }>(named: readonly T[], available: readonly T[] | undefined) =>
    available ? named.flatMap(({ id }) => available.find(each => each.id === id) ?? []) : named
  const cleaned = { ...filter, cameras: update(filter.cameras, cameras), groups: update(filter.groups, groups) }
  return isDeepEqual([cleaned.cameras, cleaned.groups], [filter.cameras, filter.groups]) ? filter : cleaned
}
