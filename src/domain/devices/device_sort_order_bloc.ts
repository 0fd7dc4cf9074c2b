import { setCamerasOrder } from '../../cloud/api_calls/camera_groups'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import type { AppFailure } from '../../kernel/failure'
import { Feedback } from '../../kernel/feedback'
import { type DependencyGetter, provideWhileSignedIn } from '../../kernel/scope'
import type { CameraGroupModel } from '../../models/camera/camera_group_model'
import { TokenStorageUseCase } from '../session/token_storage_use_case'
import { CamerasGroupUseCase } from './cameras_group_use_case'
import { DeviceListOrderSaver } from './device_list_order_saver'
import { devicesTexts as texts } from './devices_texts'
import { LocalCamerasUseCase } from './stored_on_phone/local_cameras_use_case'

/** Moves an item in front of the one at index `to`, or to the end if `to` is the length of the list. */
export function moveArrayItemBeforeIndex<T>(items: readonly T[], from: number, to: number): readonly T[] {
  const [moved] = items.slice(from, from + 1)
  if (moved === undefined) return items
  return items.toSpliced(from, 1).toSpliced(from < to ? to - 1 : to, 0, moved)
}

/** Sorts the current list by `order`. Devices that aren't in `order`, because they were added later, come last. */
const sortedBy = (order: readonly string[], current: readonly string[]): readonly string[] => [
  ...order.filter(each => current.includes(each)),
  ...current.filter(each => !order.includes(each)),
]

const dependenciesOf = (get: DependencyGetter) => ({
  cloud: get(CloudProvider),
  devices: get(LocalCamerasUseCase),
  groups: get(CamerasGroupUseCase),
  tokens: get(TokenStorageUseCase),
  analytics: get(AnalyticsUseCase),
  feedback: get(Feedback),
})

/** Changes the order of devices and groups. Each method resolves to whether the server has accepted the new order. */
export class DeviceSortOrderBloc {
  static readonly provided = provideWhileSignedIn(get => new DeviceSortOrderBloc(dependenciesOf(get)))

  readonly #cameras = new DeviceListOrderSaver<string>(
    order => this.#sendCameras(order),
    order => this.services.devices.cameras.order(order),
  )
  readonly #groups = new DeviceListOrderSaver<string>(
    order => this.services.groups.setGroupsOrder(order.map(Number)),
    order => this.services.devices.groups.order(order),
  )
  readonly #members = new Map<number, DeviceListOrderSaver<string>>()

  constructor(private readonly services: ReturnType<typeof dependenciesOf>) {}

  /** Moves a device in the list of all devices. `typeOfView` is the name of the current view in analytics events. */
  async setOrderCameras(from: number, to: number, typeOfView: string): Promise<boolean> {
    const previous = this.services.devices.cameras.records.value?.map(({ id }) => id) ?? []
    const failure = await this.#cameras.save(previous, moveArrayItemBeforeIndex(previous, from, to))
    return this.#report(failure, texts.camerasOrderingErrorMessage, 'Device Reorder', typeOfView)
  }

  /**
   * Moves a device within a group. The indices count only devices that the user can see. The group's other devices are
   * moved to the end.
   */
  async reorderItemsInGroup(from: number, to: number, { id }: CameraGroupModel, typeOfView?: string): Promise<boolean> {
    const previous = this.services.devices.groups.find(String(id))?.devices
    if (!previous) return false
    const visible = previous.filter(device => this.services.devices.cameras.find(device))
    const failure = await this.#membersOf(id).save(previous, [
      ...moveArrayItemBeforeIndex(visible, from, to),
      ...previous.filter(device => !visible.includes(device)),
    ])
    return this.#report(failure, texts.camerasOrderingErrorMessage, 'Device Reorder', typeOfView)
  }

  async reorderGroups(from: number, to: number, typeOfView?: string): Promise<boolean> {
    const previous = this.services.devices.groups.records.value?.map(({ id }) => String(id)) ?? []
    const failure = await this.#groups.save(previous, moveArrayItemBeforeIndex(previous, from, to))
    return this.#report(failure, texts.groupsOrderingErrorMessage, 'Group Reorder', typeOfView)
  }

  #membersOf(group: number): DeviceListOrderSaver<string> {
    const existing = this.#members.get(group)
    if (existing) return existing
    const queue = new DeviceListOrderSaver<string>(
      order =>
        this.services.groups.setGroupDevicesOrder(
          group,
          order.filter(device => this.services.devices.cameras.find(device)),
        ),
      order =>
        this.services.devices.groups.change(String(group), ({ devices }) => ({ devices: sortedBy(order, devices) })),
    )
    this.#members.set(group, queue)
    return queue
  }

  async #sendCameras(order: readonly string[]): Promise<void> {
    const userId = await this.services.tokens.getStoredUserId()
    // In demo mode, there is no user ID, so the order is only stored on the phone.
    if (userId === undefined) return
    const cloudIds = order.flatMap(id => this.services.devices.cameras.find(id)?.cloudId ?? [])
    await this.services.cloud.send(setCamerasOrder(userId, cloudIds))
  }

  #report(
    failure: AppFailure | undefined,
    errorMessage: string,
    event: string,
    typeOfView: string | undefined,
  ): boolean {
    if (!failure && typeOfView) this.services.analytics.track(event, { 'Type of View': typeOfView })
    // Show no message after a sign-out, which aborts the request. After other errors, the list shows the previous
    // order again, so tell the user.
    if (failure && failure.kind !== 'cancelled')
      this.services.feedback.showMessage(failure.explanation ?? errorMessage, { type: 'error' })
    return !failure
  }
}
