/*
 * Holds a draft of a saved filter's name and conditions in local state and writes both to the
 * presets in one call on saving. The name is checked against the other presets, and the draft is
 * compared with its state on opening to decide whether leaving needs a confirmation. The page
 * closes with `true` only after a successful update.
 */
import { useState } from 'react'
import { SavedFilterPresetBloc } from '../../domain/gallery/saved_filter_preset_bloc'
import { Feedback } from '../../kernel/feedback'
import { useDependency, usePageLeaveGuard } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import { useObservableValue } from '../../kernel/state'
import { defaultFilterKinds } from '../../models/gallery/available_filters'
import { isSameGalleryFilter } from '../../models/gallery/filter_model'
import { trackerFilterKinds } from '../../models/gallery/heat_map_and_chart_filters'
import { TextField } from '../../widgets/fields/text_field'
import { filterTexts } from '../../widgets/filters/filter_texts'
import { getSavedFilterNameErrorMessage } from '../../widgets/filters/save_filter'
import { ConfirmationDialog } from '../../widgets/frames/confirmation_dialog'
import { ModeBanner } from '../../widgets/frames/demo_mode_banner'
import { PageFrame } from '../../widgets/frames/page_frame'
import { Button } from '../../widgets/touch/button'
import styles from './edit_filter_page.module.css'
import { FilterSections } from './filter_sections'
import type { SavedFilterEditorArgs } from './gallery_filter_routes'
import { galleryFilterTexts as texts } from './gallery_filter_texts'

/** Edits a saved filter and its name. Changes take effect when the user saves them. */
export default function EditFilterPage({ argument, close }: PageProps<SavedFilterEditorArgs, boolean>) {
  const { preset, source } = argument
  const presets = useDependency(SavedFilterPresetBloc)
  // Leaves out the edited preset, so that keeping its own name isn't treated as a clash with
  // another.
  const others = useObservableValue(presets.presets).filter(({ id }) => id !== preset.id)
  const feedback = useDependency(Feedback)
  const [name, setName] = useState(preset.name)
  // Computed once and kept as the baseline. Comparing with `preset.filter` instead would make an
  // untouched page look changed whenever `withoutDeleted` dropped something.
  const [opened] = useState(() => presets.withoutDeleted(preset.filter))
  const [filter, setFilter] = useState(opened)
  const error = getSavedFilterNameErrorMessage(name, others)
  // Compares with the state on opening, so edits that are undone by hand no longer count as
  // changes.
  const isChanged = name !== preset.name || !isSameGalleryFilter(filter, opened)

  usePageLeaveGuard(async () => {
    if (!isChanged) return true
    // Only an explicit confirmation lets the user leave. Dismissing the dialog keeps the page and
    // its edits.
    return (await feedback.dialog(ConfirmationDialog, { ...texts.discard, tone: 'danger' })) === true
  })

  const save = () => {
    // Removes the error of an earlier attempt, so it doesn't linger after this one succeeds.
    feedback.clearMessage()
    // A falsy result leaves the page open with the draft intact, so the user can try again.
    if (presets.updatePreset(preset.id, filter, name)) close(true)
    else feedback.showMessage(filterTexts.saveError, { type: 'error' })
  }
  return (
    <PageFrame
      title={texts.editFilter}
      banner={<ModeBanner />}
      bottom={
        <Button look="filled" disabled={error !== undefined || !presets.isWorthSaving(filter)} onClick={save}>
          {texts.actionSave}
        </Button>
      }
    >
      <div className={styles.name}>
        <TextField
          label={filterTexts.enterFilterName}
          value={name}
          onValue={setName}
          error={error}
          autoComplete="off"
          autoCapitalize="sentences"
        />
      </div>
      <FilterSections
        kinds={source === 'tracker' ? trackerFilterKinds : defaultFilterKinds}
        filter={filter}
        // The analytics events are those of the gallery, wherever the filter belongs.
        source="gallery"
        onChange={setFilter}
      />
    </PageFrame>
  )
}
