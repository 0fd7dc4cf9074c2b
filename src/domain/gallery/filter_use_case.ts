import { BehaviorSubject, combineLatest } from 'rxjs'
import { Disposables } from '../../kernel/disposables'
import { inHome } from '../../kernel/scope'
import type { Value } from '../../kernel/state'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { CameraGroupModel } from '../../models/camera/camera_group_model'
import { deviceTypeOf } from '../../models/camera/device_kind'
import type { FilterCamera, FilterGroup, FilterModel } from '../../models/gallery/filter_model'
import { sameValue } from '../../utils/same_value'
import { CamerasBloc } from '../devices/cameras_bloc'
import { toContainer } from '../devices/group_container'
import { LocalCamerasUseCase } from '../devices/local_cameras_use_case'

/** The cameras and groups that a filter may name. What isn't known yet is undefined, which doesn't mean that it is gone. */
export interface FilterOffer {
  readonly cameras: readonly FilterCamera[] | undefined
  /** With the cameras that are in no group as a group of their own. */
  readonly groups: readonly FilterGroup[] | undefined
}

/** Knows what there is to choose from in a filter. */
export class FilterUseCase {
  static readonly provided = inHome(get => new FilterUseCase(get(LocalCamerasUseCase), get(CamerasBloc)))

  readonly #offer = new BehaviorSubject<FilterOffer>({ cameras: undefined, groups: undefined })
  readonly #opened = new Disposables()

  constructor(
    local: LocalCamerasUseCase,
    private readonly cameras: Pick<CamerasBloc, 'refresh' | 'refreshIfOld'>,
  ) {
    const lists = [local.cameras.records.pipe(), local.groups.records.pipe()] as const
    this.#opened.add(
      combineLatest(lists).subscribe(([devices, groups]) => {
        const offer = offerOf(devices, groups)
        // Devices report all the time; their names seldom change.
        if (!sameValue(offer, this.#offer.value)) this.#offer.next(offer)
      }),
    )
  }

  get offer(): Value<FilterOffer> {
    return this.#offer
  }

  /** For who opens a filter: what the phone knows may be old, or some of it never came. */
  async refresh(): Promise<void> {
    const { cameras, groups } = this.#offer.value
    await (cameras && groups ? this.cameras.refreshIfOld() : this.cameras.refresh())
  }

  dispose(): void {
    this.#opened.dispose()
  }
}

function offerOf(
  devices: readonly AppCameraModel[] | undefined,
  groups: readonly CameraGroupModel[] | undefined,
): FilterOffer {
  const active = devices?.filter(
    ({ activationState, model }) => activationState === 'active' && deviceTypeOf(model) === 'camera',
  )
  return {
    cameras: active?.map(({ id, name, isForeign }) => ({ id, name, isForeign })),
    groups: active && groups && toContainer(active, groups, []).allGroups,
  }
}

/** Only the cameras and groups that still are, as they are now. The same filter when nothing has changed. */
export function withPresent(filter: FilterModel, { cameras, groups }: FilterOffer): FilterModel {
  const present = <T extends { readonly id: unknown }>(named: readonly T[], known: readonly T[] | undefined) =>
    known ? named.flatMap(({ id }) => known.find(each => each.id === id) ?? []) : named
  const cleaned = { ...filter, cameras: present(filter.cameras, cameras), groups: present(filter.groups, groups) }
  return sameValue([cleaned.cameras, cleaned.groups], [filter.cameras, filter.groups]) ? filter : cleaned
}
