/*
 * Keeps the display choices in memory for observers and as texts in a `SecureStore`. `load` fills
 * the memory from the store. After that, each setter of a choice publishes a new object first and
 * then writes its own key. The region and the host URL bypass the observable: they are read from
 * the store on every call, and `clearUserSpecificData` resets just these two.
 */
import { BehaviorSubject } from 'rxjs'
import { AppLogger } from '../diagnostics/app_logger'
import type { UserRegion } from '../kernel/app_config'
import type { Value } from '../kernel/state'
import { findGalleryMode, findMeasurementUnit, type GalleryModes, type MeasurementUnit } from '../models/view_choices'
import type { SecureStore } from '../platform/secure_store'

export type CamerasViewMode = 'list' | 'listByGroup' | 'item' | 'itemByGroup'

/**
 * The texts under which the modes are stored. `findCamerasViewMode` searches them in reverse, so
 * after changing one, phones that stored the old text fall back to `list`.
 */
const camerasViewModes: Readonly<Record<CamerasViewMode, string>> = {
  list: 'list',
  listByGroup: 'list_by_group',
  item: 'item',
  itemByGroup: 'item_by_group',
}

/** How large the gallery's pictures are. */
export type GalleryViewMode = 'small' | 'medium' | 'large'

const galleryViewModes: readonly GalleryViewMode[] = ['small', 'medium', 'large']

export interface ViewChoices {
  readonly measurementUnit: MeasurementUnit
  readonly galleryMode: GalleryModes
  readonly camerasViewMode: CamerasViewMode
  readonly galleryViewMode: GalleryViewMode
}

/**
 * Observers see these until `load` has finished, and also afterwards if it fails.
 */
const firstChoices: ViewChoices = {
  measurementUnit: 'imperial',
  galleryMode: 'instant',
  camerasViewMode: 'list',
  galleryViewMode: 'small',
}

/** Remembers how the user likes to see things, and to which cloud they belong. */
export class ViewStorageUseCase {
  readonly #choices = new BehaviorSubject(firstChoices)

  constructor(private readonly store: SecureStore) {}

  get choices(): Value<ViewChoices> {
    return this.#choices
  }

  /**
   * Await this before calling a setter, because it replaces all four choices with what it has
   * read. It doesn't reject if reading fails.
   */
  async load(): Promise<void> {
    try {
      // The keys must stay in the order of the names on the left. If one read fails, none of the
      // four choices changes.
      const [unit, galleryMode, viewMode, galleryView] = await Promise.all(
        ['gallery_measurementUnit', 'gallery_modes', 'cameraPageIsItemView', 'galleryPageView'].map(key =>
          this.store.read(key),
        ),
      )
      this.#choices.next({
        measurementUnit: findMeasurementUnit(unit),
        galleryMode: findGalleryMode(galleryMode),
        camerasViewMode: findCamerasViewMode(viewMode),
        galleryViewMode: galleryViewModes.find(mode => mode === galleryView) ?? 'small',
      })
    } catch (error) {
      AppLogger.e('Can not load data from Shared Preferences', error)
    }
  }

  async setMeasurementUnit(measurementUnit: MeasurementUnit): Promise<void> {
    // Observers get the new unit before it is stored. If the write fails, the caller gets the
    // error and the new unit stays in memory.
    this.#choices.next({ ...this.#choices.value, measurementUnit })
    await this.store.write('gallery_measurementUnit', measurementUnit)
  }

  async setCamerasViewMode(camerasViewMode: CamerasViewMode): Promise<void> {
    this.#choices.next({ ...this.#choices.value, camerasViewMode })
    await this.store.write('cameraPageIsItemView', camerasViewModes[camerasViewMode])
  }

  async setGalleryViewMode(galleryViewMode: GalleryViewMode): Promise<void> {
    this.#choices.next({ ...this.#choices.value, galleryViewMode })
    await this.store.write('galleryPageView', galleryViewMode)
  }

  async getUserRegion(): Promise<UserRegion | undefined> {
    const raw = await this.store.read('user_region')
    AppLogger.d(`ViewStorageUseCase: getUserRegion - raw: ${raw}`)
    // Any other stored text counts as no region.
    return raw === 'us' || raw === 'eu' ? raw : undefined
  }

  async setUserRegion(region: UserRegion | undefined): Promise<void> {
    AppLogger.d(`ViewStorageUseCase: setUserRegion - ${region}`)
    await this.store.write('user_region', region)
  }

  getHostUrl(): Promise<string | undefined> {
    return this.store.read('host_url')
  }

  async setHostUrl(hostUrl: string | undefined): Promise<void> {
    await this.store.write('host_url', hostUrl)
  }

  /** Choices of taste stay for whoever signs in next on this phone. */
  async clearUserSpecificData(): Promise<void> {
    await Promise.all([this.setHostUrl(undefined), this.setUserRegion(undefined)])
    AppLogger.d('ViewStorageUseCase: clearUserSpecificData() - done')
  }
}

function findCamerasViewMode(stored: string | undefined): CamerasViewMode {
  const modes = Object.keys(camerasViewModes) as CamerasViewMode[]
  // For example, `item_by_group` gives `itemByGroup`, while a missing or unknown text gives
  // `list`.
  return modes.find(mode => camerasViewModes[mode] === stored) ?? 'list'
}
