import { BehaviorSubject, combineLatest } from 'rxjs'
import { CamerasGroupUseCase } from '../../domain/devices/cameras_group_use_case'
import { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import { DisposableResources } from '../../kernel/disposables'
import { AppFailure } from '../../kernel/failure'
import type { DependencyGetter } from '../../kernel/scope'
import type { Loadable, ObservableValue } from '../../kernel/state'
import type { CameraGroupModel } from '../../models/camera/camera_group_model'
import { isDeepEqual } from '../../utils/is_deep_equal'

type Groups = readonly CameraGroupModel[]

/** The state of the page with the user's groups. */
export class MyGroupsBloc {
  static readonly make = (get: DependencyGetter) => new MyGroupsBloc(get(CamerasGroupUseCase), get(LocalCamerasUseCase))

  readonly #groups = new BehaviorSubject<Loadable<Groups>>({ status: 'loading' })
  readonly #status = new BehaviorSubject<'loading' | 'ready' | AppFailure>('loading')
  readonly #opened = new DisposableResources()
  #initial: Groups | undefined

  constructor(
    private readonly useCase: CamerasGroupUseCase,
    private readonly devices: LocalCamerasUseCase,
  ) {
    const parts = [devices.groups.records, this.#status] as const
    this.#opened.add(combineLatest(parts).subscribe(() => this.#publish()))
  }

  get groups(): ObservableValue<Loadable<Groups>> {
    return this.#groups
  }

  get hasChanges(): boolean {
    return this.#initial !== undefined && !isDeepEqual(this.#initial, this.#groups.value.data)
  }

  async loadGroups(): Promise<void> {
    this.#status.next('loading')
    try {
      await this.useCase.getGroups()
      this.#status.next('ready')
      this.#initial ??= this.#groups.value.data
    } catch (error) {
      this.#status.next(AppFailure.from(error))
    }
  }

  /** Creates a group and resolves to it, or to undefined if the groups couldn't be loaded afterwards. */
  async createGroup(name: string): Promise<CameraGroupModel | undefined> {
    await this.useCase.createGroup(name)
    await this.loadGroups()
    return this.#groups.value.data?.find(group => group.name === name)
  }

  deleteGroup({ id }: CameraGroupModel): Promise<void> {
    return this.useCase.deleteGroup(id)
  }

  dispose(): void {
    this.#opened.dispose()
  }

  #publish(): void {
    const status = this.#status.value
    const data = this.devices.groups.records.value
    const cached = data ? { data } : {}
    if (status instanceof AppFailure) this.#groups.next({ status: 'failed', error: status, ...cached })
    else this.#groups.next(status === 'ready' && data ? { status, data } : { status: 'loading', ...cached })
  }
}
