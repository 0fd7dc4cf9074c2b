/*
 * Lists the saved filter presets and lets the user apply, edit or delete each of them. The presets
 * and the applied filter are observed from two blocs, so the list holds no copy and rows change
 * when the blocs do. A tap on a row goes through a check for outdated presets: these lead to the
 * editor instead of being applied. Deleting asks for confirmation first. Each row describes its
 * filter with a few labels in the user's unit.
 */
import { Bookmark, Pencil, Trash } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { useServerData } from '../../cloud/use_server_data'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { getFilterAnalyticsProperties } from '../../domain/gallery/filter_analytics_properties'
import type { FilterBloc } from '../../domain/gallery/filter_bloc'
import { SavedFilterPresetBloc } from '../../domain/gallery/saved_filter_preset_bloc'
import { TagsUseCase } from '../../domain/gallery/tags_use_case'
import { Feedback } from '../../kernel/feedback'
import { useDependency, useRouter } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import type { SavedFilterPresetModel } from '../../models/gallery/saved_filter_preset_model'
import { measurementUnit } from '../../storage/display_preferences'
import { useStoredPreference } from '../../storage/preference_store'
import text from '../../theme/text.module.css'
import { type ActiveFilterCondition, getActiveFilterConditions } from '../../widgets/filters/active_filter_conditions'
import type { FilterSource } from '../../widgets/filters/filter_analytics'
import { ConfirmationDialog } from '../../widgets/frames/confirmation_dialog'
import { PlaceholderWidget } from '../../widgets/states/placeholders_and_shimmering_skeletons'
import { IconButton } from '../../widgets/touch/button'
import { savedFilterEditorRoute } from './gallery_filter_routes'
import { galleryFilterTexts as texts } from './gallery_filter_texts'
import styles from './saved_filters_tab.module.css'
import { useFilterOptions } from './use_filter_options'

interface SavedFiltersTabProps {
  readonly filters: FilterBloc
  readonly source: FilterSource
  /**
   * Called after a preset has been applied, but not when an outdated one leads to the editor or
   * its dialog is dismissed.
   */
  readonly onApplied: () => void
}

/** The user's saved filters. A tap applies one. */
export function SavedFiltersTab({ filters, source, onApplied }: SavedFiltersTabProps) {
  const presets = useDependency(SavedFilterPresetBloc)
  const saved = useObservableValue(presets.presets)
  // Undefined if the applied filter doesn't come from a preset. In that case, no row is marked.
  const applied = useObservableValue(filters.appliedFilter).preset
  // Render again when the available filter options or tags change, since they determine which saved filters are
  // outdated.
  useFilterOptions()
  useServerData(useDependency(TagsUseCase).tags)
  const analytics = useDependency(AnalyticsUseCase)
  const feedback = useDependency(Feedback)
  const router = useRouter()

  const edit = (preset: SavedFilterPresetModel) => void router.push(savedFilterEditorRoute, { preset, source })
  // Checks again on tap whether the preset is outdated, rather than relying on what the row showed
  // when it was rendered.
  const apply = async (preset: SavedFilterPresetModel) => {
    if (presets.isOutOfDate(preset)) {
      const question = { title: texts.outOfDateTitle, message: texts.outOfDateMessage, action: texts.actionEdit }
      // An outdated preset is never applied from here. Confirming opens the editor, and dismissing
      // the dialog leaves the current filter as it is.
      if (await feedback.dialog(ConfirmationDialog, question)) edit(preset)
      return
    }
    // The filter is applied before `onApplied` runs, so whatever the parent does next already
    // finds the new filter in the bloc.
    filters.applySavedPreset(preset)
    // The preset's name comes first, so a property of the same name from the spread would replace
    // it.
    const properties = { 'Filter Name': preset.name, ...getFilterAnalyticsProperties(preset.filter) }
    analytics.track('Filters Apply_Saved_Filter', properties)
    onApplied()
  }
  const remove = async (preset: SavedFilterPresetModel) => {
    const isSure = await feedback.dialog(ConfirmationDialog, {
      title: texts.deleteTitle(preset.name),
      message: texts.deleteMessage,
      action: texts.actionDelete,
      tone: 'danger',
    })
    // Nothing has to be updated here after deleting, since `saved` is observed and renders the
    // list again.
    if (isSure) presets.deletePreset(preset)
  }

  if (saved.length === 0) {
    return (
      <div className={styles.empty}>
        <PlaceholderWidget
          title={texts.noFilterConfigured}
          message={texts.noFilterHint}
          image={Bookmark}
          ignoreConnectivity
        />
      </div>
    )
  }
  return (
    <ul className={styles.list}>
      {saved.map(preset => (
        <SavedFilterListItem
          key={preset.id}
          preset={preset}
          isOn={applied?.id === preset.id}
          isOutOfDate={presets.isOutOfDate(preset)}
          onApply={() => void apply(preset)}
          onEdit={() => edit(preset)}
          onDelete={() => void remove(preset)}
        />
      ))}
    </ul>
  )
}

interface SavedFilterListItemProps {
  readonly preset: SavedFilterPresetModel
  /**
   * Compared by id and not by object, so the row stays marked if the bloc hands out a new object
   * for the same preset.
   */
  readonly isOn: boolean
  readonly isOutOfDate: boolean
  readonly onApply: () => void
  readonly onEdit: () => void
  readonly onDelete: () => void
}

function SavedFilterListItem({ preset, isOn, isOutOfDate, onApply, onEdit, onDelete }: SavedFilterListItemProps) {
  const { name, filter } = preset
  // The labels of the conditions depend on the unit, so the summary changes along with the
  // preference.
  const [unit] = useStoredPreference(measurementUnit)
  const item = useRef<HTMLLIElement>(null)
  // Runs when the row appears and whenever `isOn` changes. With `nearest`, the list doesn't move
  // if the row is already fully visible.
  useEffect(() => {
    // Scroll to the filter in use: if it was just saved, it may be far down in the list.
    if (isOn) item.current?.scrollIntoView({ block: 'nearest' })
  }, [isOn])
  // `data-old` is left out for current presets, because React would write `false` as text and a
  // selector for the bare attribute would still match. `data-on` is written in both cases, so
  // styles have to check its value.
  return (
    <li ref={item} className={styles.item} data-on={isOn}>
      <button
        type="button"
        className={styles.apply}
        aria-pressed={isOn}
        {...getTestIdAttributes('saved_filter', { value: name })}
        onClick={onApply}
      >
        <span className={text.bodyLarge}>{name}</span>
        <span className={`${styles.summary} ${text.bodyMedium}`} data-old={isOutOfDate || undefined}>
          {isOutOfDate ? texts.outOfDate : <Summary parts={getActiveFilterConditions(filter, unit)} />}
        </span>
      </button>
      <IconButton icon={Pencil} aria-label={texts.edit(name)} onClick={onEdit} />
      <IconButton icon={Trash} aria-label={texts.delete(name)} onClick={onDelete} />
    </li>
  )
}

/**
 * The number of conditions that are named before the rest is summed up in a counter.
 */
const maxParts = 3

/**
 * A short description of a saved filter. It contains only the most important restrictions: animals, cameras and weather
 * come before the time of day.
 */
function Summary({ parts }: { readonly parts: readonly ActiveFilterCondition[] }) {
  // The conditions are taken from the end of the list, so their order in
  // `getActiveFilterConditions` decides which ones are named. `toReversed` copies the array and
  // leaves the caller's untouched.
  const shown = parts.toReversed().slice(0, maxParts)
  const hiddenCount = parts.length - shown.length
  // The counter is treated as one more word. Five conditions give three labels and a counter for
  // 2, and three conditions give no counter.
  const words = [...shown.map(({ label }) => label), ...(hiddenCount > 0 ? [texts.moreItems(hiddenCount)] : [])]
  // Each word except the last is followed by a dot, so the separator stays with the word before it
  // when the line wraps.
  return words.map((word, at) => (
    <span key={word}>
      {word}
      {at < words.length - 1 && <>&nbsp;·&nbsp;</>}
    </span>
  ))
}
