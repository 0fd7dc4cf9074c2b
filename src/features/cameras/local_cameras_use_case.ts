import { type Observable, Subject } from 'rxjs'
import { AppLogger } from '../../diagnostics/app_logger'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { CameraGroupModel } from '../../models/camera/camera_group_model'
import type { CamerasDbProvider } from '../../storage/cameras_db_provider'
import type { GroupsDbProvider } from '../../storage/groups_db_provider'

/**
 * The devices and groups as they were last seen, for the time until the cloud answers. Never fails: what can't be read
 * counts as unknown, and what can't be written is asked for again.
 */
export class LocalCamerasUseCase {
  readonly #changes = new Subject<AppCameraModel>()
  #isDisposed = false

  constructor(
    private readonly cameras: CamerasDbProvider,
    private readonly groups: GroupsDbProvider,
  ) {}

  /** Each device that was changed by itself, for those who show it. */
  get changes(): Observable<AppCameraModel> {
    return this.#changes
  }

  async getCameras(): Promise<readonly AppCameraModel[]> {
    return (await this.#guard('read the cameras', () => this.cameras.getCameras())) ?? []
  }

  getCamera(id: string): Promise<AppCameraModel | undefined> {
    return this.#guard('read a camera', () => this.cameras.getById(id))
  }

  async getGroups(): Promise<readonly CameraGroupModel[]> {
    return (await this.#guard('read the groups', () => this.groups.getGroups())) ?? []
  }

  async cacheCameras(cameras: readonly AppCameraModel[]): Promise<void> {
    await this.#guard('keep the cameras', () => this.cameras.saveCameras(cameras))
  }

  async cacheCamera(camera: AppCameraModel): Promise<void> {
    if (!this.#isDisposed) this.#changes.next(camera)
    await this.#replace(camera.id, () => camera)
  }

  /** Nobody shows the date, so nobody hears of it. */
  async cacheOnboardingDate(id: string, onboardingDate: string): Promise<void> {
    await this.#replace(id, known => ({ ...known, onboardingDate }))
  }

  async cacheGroups(groups: readonly CameraGroupModel[]): Promise<void> {
    await this.#guard('keep the groups', () => this.groups.saveGroups(groups))
  }

  /** An answer that comes after the user has left must not be found by the next one. */
  dispose(): void {
    this.#isDisposed = true
  }

  /** A device that isn't kept yet is left to the next load of the whole list, which knows its place. */
  async #replace(id: string, change: (known: AppCameraModel) => AppCameraModel): Promise<void> {
    const known = await this.getCamera(id)
    if (known) await this.#guard('keep a camera', () => this.cameras.saveCamera(change(known)))
  }

  async #guard<T>(what: string, work: () => Promise<T>): Promise<T | undefined> {
    if (this.#isDisposed) return undefined
    try {
      return await work()
    } catch (error) {
      AppLogger.e(`Cache: can not ${what}`, error)
      return undefined
    }
  }
}
