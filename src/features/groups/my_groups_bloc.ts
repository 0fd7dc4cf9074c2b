import { first, type Subscription } from 'rxjs'
import { CamerasGroupUseCase } from '../../domain/devices/cameras_group_use_case'
import { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import type { DependencyGetter } from '../../kernel/scope'
import type { CameraGroupModel } from '../../models/camera/camera_group_model'
import { isDeepEqual } from '../../utils/is_deep_equal'

/** Creates and deletes groups, and knows whether they have changed since the page opened. */
export class MyGroupsBloc {
  static readonly make = (get: DependencyGetter) => new MyGroupsBloc(get(CamerasGroupUseCase), get(LocalCamerasUseCase))

  readonly #firstLoad: Subscription
  #initial: readonly CameraGroupModel[] | undefined

  constructor(
    private readonly useCase: CamerasGroupUseCase,
    private readonly devices: LocalCamerasUseCase,
  ) {
    this.#firstLoad = useCase.request.changes.pipe(first(({ status }) => status === 'ready')).subscribe(() => {
      this.#initial = devices.groups.records.value
    })
  }

  get hasChanges(): boolean {
    return this.#initial !== undefined && !isDeepEqual(this.#initial, this.devices.groups.records.value)
  }

  /** Creates a group and resolves to it, or to undefined if the groups couldn't be loaded afterwards. */
  async createGroup(name: string): Promise<CameraGroupModel | undefined> {
    await this.useCase.createGroup(name)
    await this.useCase.request.reload()
    return this.devices.groups.records.value?.find(group => group.name === name)
  }

  deleteGroup({ id }: CameraGroupModel): Promise<void> {
    return this.useCase.deleteGroup(id)
  }

  dispose(): void {
    this.#firstLoad.unsubscribe()
  }
}
