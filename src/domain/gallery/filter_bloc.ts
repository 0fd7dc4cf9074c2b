import { BehaviorSubject } from 'rxjs'
import { Disposables } from '../../kernel/disposables'
import { type Get, inHome } from '../../kernel/scope'
import type { Value } from '../../kernel/state'
import { datesOfToday } from '../../models/gallery/filter_kinds'
import { type FilterModel, initialFilter, isSameFilter } from '../../models/gallery/filter_model'
import type { SavedFilterPresetModel } from '../../models/gallery/saved_filter_preset_model'
import { FilterUseCase, withPresent } from './filter_use_case'
import { SavedFilterPresetBloc } from './saved_filter_preset_bloc'

export interface AppliedFilter {
  readonly filter: FilterModel
  /** The saved filter that it came from; none when the user has put it together. */
  readonly preset?: SavedFilterPresetModel | undefined
}

/**
 * The filter of one place: the gallery, the heat map, the trackers. What is applied here is shown there at once; the
 * filter page, opened from the place, edits the place's own. Saved filters are common to all.
 *
 * The gallery's is provided. A page with a filter of its own binds one for itself and what is opened from it:
 * `scope.bind(FilterBloc, FilterBloc.of(() => initialForToday()))`
 */
export class FilterBloc {
  static readonly provided = inHome(get => FilterBloc.of(() => initialFilter)(get))

  static readonly of = (getUnfiltered: () => FilterModel) => (get: Get) =>
    new FilterBloc(get(FilterUseCase), get(SavedFilterPresetBloc), getUnfiltered)

  readonly #applied: BehaviorSubject<AppliedFilter>
  readonly #opened = new Disposables()

  constructor(
    offers: Pick<FilterUseCase, 'offer'>,
    private readonly presets: Pick<SavedFilterPresetBloc, 'presets' | 'checkIsOutOfDate'>,
    private readonly getUnfiltered = () => initialFilter,
  ) {
    this.#applied = new BehaviorSubject<AppliedFilter>({ filter: this.unfiltered })
    // A camera or group that is gone must not go on restricting, and a group shows what is in it now.
    this.#opened.add(
      offers.offer.subscribe(offer => {
        const { filter, preset } = this.#applied.value
        // A camera's own gallery stays its own, whatever has become of the camera.
        const isOfCamera = this.unfiltered.cameras.length > 0
        const present = withPresent(filter, isOfCamera ? { ...offer, cameras: undefined } : offer)
        const isIncomplete =
          present.cameras.length < filter.cameras.length || present.groups.length < filter.groups.length
        // Under its name, a saved filter shows what it was saved for, or nothing.
        if (preset && isIncomplete) this.clearFilters()
        else if (present !== filter) this.#publish({ filter: present, preset })
      }),
    )
    this.#opened.add(presets.presets.subscribe(saved => this.#follow(saved)))
  }

  get appliedFilter(): Value<AppliedFilter> {
    return this.#applied
  }

  /** What the place shows without a filter. Where that is today, it is another day tomorrow. */
  get unfiltered(): FilterModel {
    return this.getUnfiltered()
  }

  get isFilterApplied(): boolean {
    return !isSameFilter(this.#applied.value.filter, this.unfiltered)
  }

  /** The user has changed a part of it: from then on it is no saved filter any more, unless that keeps its name. */
  applyFilter(filter: FilterModel, { keepsPreset = false } = {}): void {
    const preset = keepsPreset ? this.#applied.value.preset : undefined
    this.#publish({ filter, preset: isSameFilter(filter, this.unfiltered) ? undefined : preset })
  }

  applySavedPreset(preset: SavedFilterPresetModel): void {
    this.#publish({ filter: preset.filter, preset })
  }

  clearFilters(): void {
    this.#publish({ filter: this.unfiltered })
  }

  /**
   * Clears a saved filter if a camera, group or tag that it names was deleted: nothing would be found. Call this when
   * the place comes into view. Pages on top of it may still show its media, so it isn't cleared under them.
   */
  async clearOutdatedPreset(): Promise<void> {
    const { preset } = this.#applied.value
    if (preset && (await this.presets.checkIsOutOfDate(preset)) && this.#applied.value.preset === preset) {
      this.clearFilters()
    }
  }

  /** For what is shown by the day: today, unless there are dates already. */
  resetDateFilter({ resetData = false } = {}): void {
    const { filter } = this.#applied.value
    if (!resetData && (filter.startDate || filter.endDate)) return
    this.applyFilter({ ...(resetData ? initialFilter : filter), ...datesOfToday() }, { keepsPreset: true })
  }

  dispose(): void {
    this.#opened.dispose()
  }

  /** A saved filter that is changed changes here as well; one that is deleted doesn't stay behind. */
  #follow(saved: readonly SavedFilterPresetModel[]): void {
    const { preset } = this.#applied.value
    const present = preset && saved.find(({ id }) => id === preset.id)
    if (!preset || present === preset) return
    if (present) this.applySavedPreset(present)
    else this.clearFilters()
  }

  #publish(next: AppliedFilter): void {
    const former = this.#applied.value
    if (next.preset === former.preset && isSameFilter(next.filter, former.filter)) return
    this.#applied.next(next)
  }
}
