import { AppLogger } from '../../diagnostics/app_logger'
import { Disposables } from '../../kernel/disposables'
import { LiveList } from '../../kernel/live_list'
import { inHome } from '../../kernel/scope'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { CameraGroupModel } from '../../models/camera/camera_group_model'
import type { OrderedDbProvider } from '../../storage/db_provider'
import { nextTask } from '../../utils/next_task'
import { sameValue } from '../../utils/same_value'
import { CamerasDbProvider } from './cameras_db_provider'
import { GroupsDbProvider } from './groups_db_provider'

/**
 * The user's devices and groups as the app knows them: the one place where they are changed. What stands here is shown
 * everywhere, and kept on the phone for the time until the cloud answers again.
 */
export class LocalCamerasUseCase {
  static readonly provided = inHome(get => new LocalCamerasUseCase(get(CamerasDbProvider), get(GroupsDbProvider)))

  readonly cameras: LiveList<AppCameraModel>
  readonly groups: LiveList<CameraGroupModel>
  /** Ends when the lists have what the phone had kept. Never fails: what can't be read counts as unknown. */
  readonly restored: Promise<void>
  readonly #opened = new Disposables()

  constructor(cameras: CamerasDbProvider, groups: GroupsDbProvider) {
    this.cameras = new LiveList(cameras.keyOf, sameValue)
    this.groups = new LiveList(groups.keyOf, sameValue)
    this.restored = Promise.all([this.#keep(this.groups, groups), this.#keep(this.cameras, cameras)]).then(() => {})
  }

  /** An answer that comes after the user has left must not be found by the next one. */
  dispose(): void {
    this.#opened.dispose()
  }

  async #keep<T extends object>(list: LiveList<T>, box: OrderedDbProvider<T>): Promise<void> {
    const stored = await box.getAll().catch(error => {
      AppLogger.e('Cache: can not read the devices', error)
      return []
    })
    if (stored.length > 0) list.restore(stored)
    let kept: readonly T[] = stored
    let isWriting = false
    const write = async () => {
      isWriting = true
      // Sixty records take an old phone as long as drawing them, which goes first.
      await nextTask()
      while (list.records.value && list.records.value !== kept && !this.#opened.isClosed) {
        const present = list.records.value
        await box.follow(kept, present).catch(error => AppLogger.e('Cache: can not keep the devices', error))
        kept = present
      }
      isWriting = false
    }
    this.#opened.add(list.records.subscribe(() => void (isWriting || write())))
  }
}
