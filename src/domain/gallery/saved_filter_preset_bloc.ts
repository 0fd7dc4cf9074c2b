import { BehaviorSubject } from 'rxjs'
import * as z from 'zod/mini'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { AppLogger } from '../../diagnostics/app_logger'
import { DisposableResources } from '../../kernel/disposables'
import { type DependencyGetter, provideWhileSignedIn } from '../../kernel/scope'
import type { ObservableValue } from '../../kernel/state'
import { type FilterModel, isSameGalleryFilter, unrestrictedGalleryFilter } from '../../models/gallery/filter_model'
import {
  getSavedFilterNameProblem,
  parseStoredFilterPreset,
  type SavedFilterPresetModel,
  type StoredFilterPreset,
  serializeFilterPreset,
} from '../../models/gallery/saved_filter_preset_model'
import { KeyValueStore } from '../../storage/key_value_store'
import { definePreferenceKeptAfterSignOut, PreferenceStore } from '../../storage/preference_store'
import { generateUuid } from '../../utils/generate_uuid'
import { isDeepEqual } from '../../utils/is_deep_equal'
import { sortByName } from '../../utils/text'
import { getFilterAnalyticsProperties } from './filter_analytics_properties'
import { FilterUseCase, syncFilterWithCamerasAndGroups } from './filter_use_case'
import { isSameTag, TagsUseCase } from './tags_use_case'

const savedPresets = definePreferenceKeptAfterSignOut(
  'saved_filter_presets',
  z.array(z.record(z.string(), z.unknown())),
  [],
)

/**
 * Box and key of a copy in the database. Preferences only reach the disk up to a minute late, so a new filter would be
 * lost if the phone ended the app before that.
 */
const copyPlace = ['SavedFiltersDB', 'list'] as const
const PresetCopy = z.object({ presets: savedPresets.kind })

const presetLimit = 15

const dependenciesOf = (get: DependencyGetter) => ({
  preferences: get(PreferenceStore),
  filterOptions: get(FilterUseCase),
  tags: get(TagsUseCase),
  analytics: get(AnalyticsUseCase),
  database: get(KeyValueStore),
})

/** The user's saved filters, shared by all pages with a filter. */
export class SavedFilterPresetBloc {
  static readonly provided = provideWhileSignedIn(get => new SavedFilterPresetBloc(dependenciesOf(get)))

  readonly #presets = new BehaviorSubject<readonly SavedFilterPresetModel[]>([])
  readonly #stored = new Map<SavedFilterPresetModel, StoredFilterPreset>()
  readonly #disposables = new DisposableResources()

  constructor(private readonly services: ReturnType<typeof dependenciesOf>) {
    this.#disposables.add(services.preferences.of(savedPresets).subscribe(stored => this.#read(stored)))
    this.#restoreLostChanges().catch(error => AppLogger.w(`Failed to read the copy of the saved filters: ${error}`))
  }

  /**
   * The saved filters, sorted by name. A filter that hasn't changed stays the same object, so callers can use `===`
   * to find out which filters have changed.
   */
  get presets(): ObservableValue<readonly SavedFilterPresetModel[]> {
    return this.#presets
  }

  get isLimitReached(): boolean {
    return this.services.preferences.of(savedPresets).value.length >= presetLimit
  }

  /** Returns the filter without deleted cameras, groups and tags. */
  withoutDeleted(filter: FilterModel): FilterModel {
    const available = this.services.tags.tags.value.data
    const exists = (tag: string) =>
      [...(available?.system ?? []), ...(available?.user ?? [])].some(each => isSameTag(each, tag))
    const updated = syncFilterWithCamerasAndGroups(filter, this.services.filterOptions.options.value)
    return available ? { ...updated, tags: filter.tags.filter(exists) } : updated
  }

  /**
   * Whether the filter contains a deleted camera, group or tag. Only checks against lists that are already loaded.
   */
  isOutOfDate({ filter }: SavedFilterPresetModel): boolean {
    const { cameras, groups, tags } = this.withoutDeleted(filter)
    return (
      cameras.length < filter.cameras.length || groups.length < filter.groups.length || tags.length < filter.tags.length
    )
  }

  /**
   * Like `isOutOfDate`, but loads the list of tags first. Resolves to false if this list can't be loaded. The old
   * list isn't enough: if it doesn't contain a tag of the filter, the tag may be new instead of deleted.
   */
  async checkIsOutOfDate(preset: SavedFilterPresetModel): Promise<boolean> {
    if (preset.filter.tags.length > 0 && (await this.services.tags.tags.load()).status === 'failed') return false
    return this.isOutOfDate(preset)
  }

  /** Whether the filter has any restriction, apart from deleted cameras, groups and tags. */
  isWorthSaving(filter: FilterModel): boolean {
    return !isSameGalleryFilter(this.withoutDeleted(filter), unrestrictedGalleryFilter)
  }

  /**
   * Saves a filter under a name. Returns undefined if the user has too many filters, or if the name is invalid or
   * taken.
   */
  createPreset(filter: FilterModel, name: string, event = 'Filters Save_Filter'): SavedFilterPresetModel | undefined {
    if (this.isLimitReached || getSavedFilterNameProblem(name, this.#presets.value)) return undefined
    const preset = { id: generateUuid(), name: name.trim(), filter, createdAt: Temporal.Now.instant() }
    this.#change(stored => [...stored, serializeFilterPreset(preset)])
    this.#track(event, preset)
    return this.#find(preset.id)
  }

  /**
   * Changes a saved filter. Returns whether the change was saved. Pages that use the filter apply the change at once.
   */
  updatePreset(id: string, filter: FilterModel, name: string): boolean {
    const current = this.#find(id)
    const others = this.#presets.value.filter(preset => preset.id !== id)
    if (!current || getSavedFilterNameProblem(name, others) || !this.isWorthSaving(filter)) return false
    const preset = { ...current, name: name.trim(), filter: this.withoutDeleted(filter) }
    this.#change(stored => stored.map(each => (each.id === id ? serializeFilterPreset(preset) : each)))
    this.#track('Filters Edit_Saved_Filter', preset)
    return true
  }

  deletePreset({ id, name }: SavedFilterPresetModel): void {
    this.#change(stored => stored.filter(each => each.id !== id))
    this.services.analytics.track('Filters Delete_Saved_Filter', { 'Filter Name': name })
  }

  dispose(): void {
    this.#disposables.dispose()
  }

  #change(change: (stored: StoredFilterPreset[]) => StoredFilterPreset[]): void {
    this.services.preferences.change(savedPresets, change)
    void this.#copyToDatabase(this.services.preferences.of(savedPresets).value)
  }

  async #copyToDatabase(presets: readonly StoredFilterPreset[]): Promise<void> {
    // If the phone's storage is full, delete the previous copy, which would undo this change at the next start.
    if (!(await this.services.database.put(...copyPlace, { presets })))
      await this.services.database.delete(...copyPlace)
  }

  async #restoreLostChanges(): Promise<void> {
    const current = this.services.preferences.of(savedPresets).value
    const copy = PresetCopy.safeParse(await this.services.database.get(...copyPlace)).data
    const isChanged = this.services.preferences.of(savedPresets).value !== current
    if (copy && !isChanged && !isDeepEqual(copy.presets, current))
      this.services.preferences.set(savedPresets, copy.presets)
  }

  #find(id: string): SavedFilterPresetModel | undefined {
    return this.#presets.value.find(preset => preset.id === id)
  }

  #track(event: string, { name, filter }: SavedFilterPresetModel): void {
    this.services.analytics.track(event, { 'Filter Name': name, ...getFilterAnalyticsProperties(filter) })
  }

  #read(stored: readonly StoredFilterPreset[]): void {
    const previous = [...this.#stored]
    this.#stored.clear()
    for (const json of stored) {
      const [same] = previous.find(([, each]) => isDeepEqual(each, json)) ?? []
      const preset = same ?? parseStoredFilterPreset(json)
      if (preset) this.#stored.set(preset, json)
    }
    this.#presets.next(sortByName([...this.#stored.keys()], ({ name }) => name))
  }
}
