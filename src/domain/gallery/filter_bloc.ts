import { BehaviorSubject } from 'rxjs'
import { DisposableResources } from '../../kernel/disposables'
import { type DependencyGetter, provideWhileSignedIn } from '../../kernel/scope'
import type { ObservableValue } from '../../kernel/state'
import { type FilterModel, isSameGalleryFilter, unrestrictedGalleryFilter } from '../../models/gallery/filter_model'
import { getTodayDateFilter } from '../../models/gallery/heat_map_and_chart_filters'
import type { SavedFilterPresetModel } from '../../models/gallery/saved_filter_preset_model'
import { FilterUseCase, syncFilterWithCamerasAndGroups } from './filter_use_case'
import { SavedFilterPresetBloc } from './saved_filter_preset_bloc'

export interface AppliedGalleryFilter {
  readonly filter: FilterModel
  /** The saved filter in use. Undefined if the user has composed the filter. */
  readonly preset?: SavedFilterPresetModel | undefined
}

/**
 * The filter of one page: the gallery, the heat map or the photo count charts. When a filter is applied, the page's
 * content changes at once. The filter page edits the filter of the page that opened it. All pages share the saved
 * filters.
 *
 * By default, `get(FilterBloc)` returns the gallery's filter. A page that needs a separate filter creates one for
 * itself and for the pages opened on top of it:
 * `scope.bind(FilterBloc, FilterBloc.of(() => initialForToday()))`
 */
export class FilterBloc {
  static readonly provided = provideWhileSignedIn(get => FilterBloc.of(() => unrestrictedGalleryFilter)(get))

  static readonly of = (getUnfiltered: () => FilterModel) => (get: DependencyGetter) =>
    new FilterBloc(get(FilterUseCase), get(SavedFilterPresetBloc), getUnfiltered)

  readonly #applied: BehaviorSubject<AppliedGalleryFilter>
  readonly #disposables = new DisposableResources()

  constructor(
    filterOptions: Pick<FilterUseCase, 'options'>,
    private readonly presets: Pick<SavedFilterPresetBloc, 'presets' | 'checkIsOutOfDate'>,
    private readonly getUnfiltered = () => unrestrictedGalleryFilter,
  ) {
    this.#applied = new BehaviorSubject<AppliedGalleryFilter>({ filter: this.defaultFilter })
    // Remove deleted cameras and groups from the filter, and update the names and members of the remaining ones.
    this.#disposables.add(
      filterOptions.options.subscribe(options => {
        const { filter, preset } = this.#applied.value
        // The gallery of a single camera stays restricted to this camera, even if the camera was removed.
        const isOfCamera = this.defaultFilter.cameras.length > 0
        const updated = syncFilterWithCamerasAndGroups(
          filter,
          isOfCamera ? { ...options, cameras: undefined } : options,
        )
        const isIncomplete =
          updated.cameras.length < filter.cameras.length || updated.groups.length < filter.groups.length
        // If a camera or group of a saved filter no longer exists, clear the filter: it would show other photos than
        // its name says.
        if (preset && isIncomplete) this.clearFilters()
        else if (updated !== filter) this.#publish({ filter: updated, preset })
      }),
    )
    this.#disposables.add(presets.presets.subscribe(saved => this.#applyPresetChanges(saved)))
  }

  get appliedFilter(): ObservableValue<AppliedGalleryFilter> {
    return this.#applied
  }

  /** The filter of the page while the user hasn't set any. Evaluated on each use, since it may contain today's date. */
  get defaultFilter(): FilterModel {
    return this.getUnfiltered()
  }

  get isFilterApplied(): boolean {
    return !isSameGalleryFilter(this.#applied.value.filter, this.defaultFilter)
  }

  /** Applies a filter that the user has composed. This ends the use of a saved filter, unless `keepsPreset` is set. */
  applyFilter(filter: FilterModel, { keepsPreset = false } = {}): void {
    const preset = keepsPreset ? this.#applied.value.preset : undefined
    this.#publish({ filter, preset: isSameGalleryFilter(filter, this.defaultFilter) ? undefined : preset })
  }

  applySavedPreset(preset: SavedFilterPresetModel): void {
    this.#publish({ filter: preset.filter, preset })
  }

  clearFilters(): void {
    this.#publish({ filter: this.defaultFilter })
  }

  /**
   * Clears a saved filter if one of its cameras, groups or tags was deleted, since it no longer finds what its name
   * says. Call this when the page becomes visible, not earlier: pages opened on top of it may still show the filtered
   * media.
   */
  async clearOutdatedPreset(): Promise<void> {
    const { preset } = this.#applied.value
    if (preset && (await this.presets.checkIsOutOfDate(preset)) && this.#applied.value.preset === preset) {
      this.clearFilters()
    }
  }

  /**
   * Restricts the filter to today, unless it has dates already. Call this on pages such as the heat map, where today is
   * the default. With `resetData`, always selects today and removes all other restrictions.
   */
  resetDateFilter({ resetData = false } = {}): void {
    const { filter } = this.#applied.value
    if (!resetData && (filter.startDate || filter.endDate)) return
    this.applyFilter(
      { ...(resetData ? unrestrictedGalleryFilter : filter), ...getTodayDateFilter() },
      { keepsPreset: true },
    )
  }

  dispose(): void {
    this.#disposables.dispose()
  }

  /**
   * If the saved filter that is in use has changed, applies its new version. If it was deleted, clears the filter.
   */
  #applyPresetChanges(saved: readonly SavedFilterPresetModel[]): void {
    const { preset } = this.#applied.value
    const current = preset && saved.find(({ id }) => id === preset.id)
    if (!preset || current === preset) return
    if (current) this.applySavedPreset(current)
    else this.clearFilters()
  }

  #publish(next: AppliedGalleryFilter): void {
    const current = this.#applied.value
    if (next.preset === current.preset && isSameGalleryFilter(next.filter, current.filter)) return
    this.#applied.next(next)
  }
}
