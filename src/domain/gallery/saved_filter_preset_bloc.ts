import { BehaviorSubject, first, firstValueFrom } from 'rxjs'
import * as z from 'zod/mini'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { Disposables } from '../../kernel/disposables'
import { inHome } from '../../kernel/scope'
import type { Value } from '../../kernel/state'
import { type FilterModel, initialFilter, isSameFilter } from '../../models/gallery/filter_model'
import {
  presetFromJson,
  presetNameFault,
  presetToJson,
  type SavedFilterPresetModel,
  type StoredPreset,
} from '../../models/gallery/saved_filter_preset_model'
import { Choices, lastingChoice } from '../../storage/choices'
import { newId } from '../../utils/new_id'
import { sameValue } from '../../utils/same_value'
import { filterProperties } from './filter_properties'
import { FilterUseCase, withPresent } from './filter_use_case'
import { isSameTag, TagsUseCase } from './tags_use_case'

const savedPresets = lastingChoice('saved_filter_presets', z.array(z.record(z.string(), z.unknown())), [])

const presetLimit = 15

/** The filters that the user has saved under a name, common to every place that filters. */
export class SavedFilterPresetBloc {
  static readonly provided = inHome(
    get => new SavedFilterPresetBloc(get(Choices), get(FilterUseCase), get(TagsUseCase), get(AnalyticsUseCase)),
  )

  readonly #presets = new BehaviorSubject<readonly SavedFilterPresetModel[]>([])
  readonly #stored = new Map<SavedFilterPresetModel, StoredPreset>()
  readonly #opened = new Disposables()

  constructor(
    private readonly choices: Choices,
    private readonly offers: Pick<FilterUseCase, 'offer'>,
    private readonly tags: Pick<TagsUseCase, 'tags' | 'load'>,
    private readonly analytics: Pick<AnalyticsUseCase, 'track'>,
  ) {
    this.#opened.add(choices.of(savedPresets).subscribe(stored => this.#read(stored)))
  }

  /** In the order of their names. One that hasn't changed stays the same object. */
  get presets(): Value<readonly SavedFilterPresetModel[]> {
    return this.#presets
  }

  get isLimitReached(): boolean {
    return this.choices.of(savedPresets).value.length >= presetLimit
  }

  /** Without the cameras, groups and tags that are gone. */
  cleaned(filter: FilterModel): FilterModel {
    const known = this.tags.tags.value.data
    const isKnown = (tag: string) =>
      [...(known?.system ?? []), ...(known?.user ?? [])].some(each => isSameTag(each, tag))
    const present = withPresent(filter, this.offers.offer.value)
    return known ? { ...present, tags: filter.tags.filter(isKnown) } : present
  }

  /** Whether it names a camera, a group or a tag that is gone. What didn't load isn't gone. */
  isOutOfDate({ filter }: SavedFilterPresetModel): boolean {
    const { cameras, groups, tags } = this.cleaned(filter)
    return (
      cameras.length < filter.cameras.length || groups.length < filter.groups.length || tags.length < filter.tags.length
    )
  }

  /**
   * Like `isOutOfDate`, after making sure that the tags are up to date. False if they can't be loaded: a tag that was
   * added offline may be missing in the old ones.
   */
  async checkIsOutOfDate(preset: SavedFilterPresetModel): Promise<boolean> {
    if (preset.filter.tags.length > 0) {
      void this.tags.load()
      const { status } = await firstValueFrom(this.tags.tags.pipe(first(tags => tags.status !== 'loading')))
      if (status === 'failed') return false
    }
    return this.isOutOfDate(preset)
  }

  /** Whether anything would be left to filter by. */
  isWorthSaving(filter: FilterModel): boolean {
    return !isSameFilter(this.cleaned(filter), initialFilter)
  }

  /** Nothing when there are too many already, or when the name can't be had. */
  createPreset(filter: FilterModel, name: string, event = 'Filters Save_Filter'): SavedFilterPresetModel | undefined {
    if (this.isLimitReached || presetNameFault(name, this.#presets.value)) return undefined
    const preset = { id: newId(), name: name.trim(), filter, createdAt: Temporal.Now.instant() }
    this.choices.change(savedPresets, stored => [...stored, presetToJson(preset)])
    this.#track(event, preset)
    return this.#find(preset.id)
  }

  /** Says whether it is saved. Where the filter is applied, the new one is from then on. */
  updatePreset(id: string, filter: FilterModel, name: string): boolean {
    const former = this.#find(id)
    const others = this.#presets.value.filter(preset => preset.id !== id)
    if (!former || presetNameFault(name, others) || !this.isWorthSaving(filter)) return false
    const preset = { ...former, name: name.trim(), filter: this.cleaned(filter) }
    this.choices.change(savedPresets, stored => stored.map(each => (each.id === id ? presetToJson(preset) : each)))
    this.#track('Filters Edit_Saved_Filter', preset)
    return true
  }

  deletePreset({ id, name }: SavedFilterPresetModel): void {
    this.choices.change(savedPresets, stored => stored.filter(each => each.id !== id))
    this.analytics.track('Filters Delete_Saved_Filter', { 'Filter Name': name })
  }

  dispose(): void {
    this.#opened.dispose()
  }

  #find(id: string): SavedFilterPresetModel | undefined {
    return this.#presets.value.find(preset => preset.id === id)
  }

  #track(event: string, { name, filter }: SavedFilterPresetModel): void {
    this.analytics.track(event, { 'Filter Name': name, ...filterProperties(filter) })
  }

  #read(stored: readonly StoredPreset[]): void {
    const known = new Map([...this.#stored].map(([preset, json]) => [preset.id, { preset, json }]))
    this.#stored.clear()
    for (const json of stored) {
      const former = known.get(String(json.id))
      const preset = former && sameValue(former.json, json) ? former.preset : presetFromJson(json)
      if (preset) this.#stored.set(preset, json)
    }
    this.#presets.next(inOrderOfNames([...this.#stored.keys()]))
  }
}

/** Most people have none, and to learn how letters are sorted takes a moment of each start. */
function inOrderOfNames(presets: readonly SavedFilterPresetModel[]): readonly SavedFilterPresetModel[] {
  if (presets.length < 2) return presets
  const byName = new Intl.Collator(undefined, { sensitivity: 'base', numeric: true })
  return presets.toSorted((one, other) => byName.compare(one.name, other.name))
}
