import { CloudProvider } from '../../cloud/cloud_provider'
import { setCamerasOrder } from '../../cloud/operations/sharing'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import type { AppFailure } from '../../kernel/failure'
import { Feedback } from '../../kernel/feedback'
import { inHome } from '../../kernel/scope'
import type { CameraGroupModel } from '../../models/camera/camera_group_model'
import { TokenStorageUseCase } from '../session/token_storage_use_case'
import { CamerasGroupUseCase } from './cameras_group_use_case'
import { devicesTexts as texts } from './devices_texts'
import { LocalCamerasUseCase } from './local_cameras_use_case'
import { OrderQueue } from './order_queue'

/** Takes one out and puts it in front of what stood in place `to` before; behind the last one it comes last. */
export function moveItem<T>(items: readonly T[], from: number, to: number): readonly T[] {
  const [moved] = items.slice(from, from + 1)
  if (moved === undefined) return items
  return items.toSpliced(from, 1).toSpliced(from < to ? to - 1 : to, 0, moved)
}

/** What has come or gone since somebody began to sort stays so: new ones stand behind the others. */
const sortedBy = (order: readonly string[], present: readonly string[]): readonly string[] => [
  ...order.filter(each => present.includes(each)),
  ...present.filter(each => !order.includes(each)),
]

/** The order that the user gives to devices and groups. Each operation says whether the cloud has taken it. */
export class DeviceOrderBloc {
  static readonly provided = inHome(
    get =>
      new DeviceOrderBloc(
        get(CloudProvider),
        get(LocalCamerasUseCase),
        get(CamerasGroupUseCase),
        get(TokenStorageUseCase),
        get(AnalyticsUseCase),
        get(Feedback),
      ),
  )

  readonly #cameras = new OrderQueue<string>(
    order => this.#sendCameras(order),
    order => this.local.cameras.order(order),
  )
  readonly #groups = new OrderQueue<string>(
    order => this.groups.setGroupsOrder(order.map(Number)),
    order => this.local.groups.order(order),
  )
  readonly #members = new Map<number, OrderQueue<string>>()

  constructor(
    private readonly cloud: CloudProvider,
    private readonly local: LocalCamerasUseCase,
    private readonly groups: CamerasGroupUseCase,
    private readonly tokens: TokenStorageUseCase,
    private readonly analytics: AnalyticsUseCase,
    private readonly feedback: Feedback,
  ) {}

  /** `typeOfView` is where the user did it, in the words of the reports. */
  async setOrderCameras(from: number, to: number, typeOfView: string): Promise<boolean> {
    const former = this.local.cameras.records.value?.map(({ id }) => id) ?? []
    const failure = await this.#cameras.save(former, moveItem(former, from, to))
    return this.#tell(failure, texts.camerasOrderingErrorMessage, 'Device Reorder', typeOfView)
  }

  /** Places count the group's devices that the user sees. Others that the group names stay behind them. */
  async reorderItemsInGroup(from: number, to: number, { id }: CameraGroupModel, typeOfView?: string): Promise<boolean> {
    const former = this.local.groups.find(String(id))?.devices
    if (!former) return false
    const listed = former.filter(device => this.local.cameras.find(device))
    const failure = await this.#membersOf(id).save(former, [
      ...moveItem(listed, from, to),
      ...former.filter(device => !listed.includes(device)),
    ])
    return this.#tell(failure, texts.camerasOrderingErrorMessage, 'Device Reorder', typeOfView)
  }

  async reorderGroups(from: number, to: number, typeOfView?: string): Promise<boolean> {
    const former = this.local.groups.records.value?.map(({ id }) => String(id)) ?? []
    const failure = await this.#groups.save(former, moveItem(former, from, to))
    return this.#tell(failure, texts.groupsOrderingErrorMessage, 'Group Reorder', typeOfView)
  }

  #membersOf(group: number): OrderQueue<string> {
    const known = this.#members.get(group)
    if (known) return known
    const queue = new OrderQueue<string>(
      order =>
        this.groups.setGroupDevicesOrder(
          group,
          order.filter(device => this.local.cameras.find(device)),
        ),
      order => this.local.groups.change(String(group), ({ devices }) => ({ devices: sortedBy(order, devices) })),
    )
    this.#members.set(group, queue)
    return queue
  }

  async #sendCameras(order: readonly string[]): Promise<void> {
    const userId = await this.tokens.getStoredUserId()
    // In the demo there is none, and the order lasts as long as the demo does.
    if (userId === undefined) return
    const cloudIds = order.flatMap(id => this.local.cameras.find(id)?.cloudId ?? [])
    await this.cloud.send(setCamerasOrder(userId, cloudIds))
  }

  #tell(failure: AppFailure | undefined, refusal: string, event: string, typeOfView: string | undefined): boolean {
    if (!failure && typeOfView) this.analytics.track(event, { 'Type of View': typeOfView })
    // Who has signed out meanwhile needn't hear of it. For the others the list is as it was, whatever the cloud has done.
    if (failure && failure.kind !== 'cancelled') this.feedback.showMessage(refusal, { type: 'error' })
    return !failure
  }
}
