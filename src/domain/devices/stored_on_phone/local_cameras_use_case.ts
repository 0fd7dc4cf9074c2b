import { AppLogger } from '../../../diagnostics/app_logger'
import { DisposableResources } from '../../../kernel/disposables'
import { OptimisticList } from '../../../kernel/optimistic_list'
import { provideWhileSignedIn } from '../../../kernel/scope'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { CameraGroupModel } from '../../../models/camera/camera_group_model'
import type { OrderedListDbProvider } from '../../../storage/db_provider'
import { isDeepEqual } from '../../../utils/is_deep_equal'
import { yieldToMainThread } from '../../../utils/yield_to_main_thread'
import { CamerasDbProvider } from './cameras_db_provider'
import { GroupsDbProvider } from './groups_db_provider'

/**
 * The app's lists of the user's devices and groups. Changes that are made here show everywhere and are cached on the
 * phone.
 */
export class LocalCamerasUseCase {
  static readonly provided = provideWhileSignedIn(
    get => new LocalCamerasUseCase(get(CamerasDbProvider), get(GroupsDbProvider)),
  )

  readonly cameras: OptimisticList<AppCameraModel>
  readonly groups: OptimisticList<CameraGroupModel>
  /**
   * Resolves when the cached lists have been read. Never rejects: if reading fails, the app continues without cached
   * devices.
   */
  readonly restored: Promise<void>
  readonly #disposables = new DisposableResources()

  constructor(cameras: CamerasDbProvider, groups: GroupsDbProvider) {
    this.cameras = new OptimisticList(cameras.keyOf, isDeepEqual)
    this.groups = new OptimisticList(groups.keyOf, isDeepEqual)
    this.restored = Promise.all([
      this.#syncWithCache(this.groups, groups),
      this.#syncWithCache(this.cameras, cameras),
    ]).then(() => {})
  }

  /** Stops caching: a response that arrives after signing out must not become the next user's data. */
  dispose(): void {
    this.#disposables.dispose()
  }

  async #syncWithCache<T extends object>(list: OptimisticList<T>, box: OrderedListDbProvider<T>): Promise<void> {
    const stored = await box.getAll().catch(error => {
      AppLogger.e('Failed to read the cached devices', error)
      return []
    })
    if (stored.length > 0) list.setCached(stored)
    let written: readonly T[] = stored
    let isWriting = false
    const write = async () => {
      isWriting = true
      // Let the app render first: on an old phone, writing sixty records takes as long as rendering them.
      await yieldToMainThread()
      while (list.records.value && list.records.value !== written && !this.#disposables.isClosed) {
        const current = list.records.value
        await box.follow(written, current)
        written = current
      }
      isWriting = false
    }
    this.#disposables.add(list.records.subscribe(() => void (isWriting || write())))
  }
}
