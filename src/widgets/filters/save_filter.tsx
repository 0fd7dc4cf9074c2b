import { useState } from 'react'
import { useFeatureFlag } from '../../diagnostics/feature_flags/use_feature_flag'
import { SavedFilterPresetBloc } from '../../domain/gallery/saved_filter_preset_bloc'
import { SpecialModeUseCase } from '../../domain/session/demo_mode/special_mode_use_case'
import { type DialogProps, Feedback } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import type { FilterModel } from '../../models/gallery/filter_model'
import { getSavedFilterNameProblem, type SavedFilterPresetModel } from '../../models/gallery/saved_filter_preset_model'
import { TextField } from '../fields/text_field'
import { DialogTextButton, PlainDialog } from '../frames/dialog_frames'
import { EditorDialog } from '../frames/editor_dialog'
import { filterTexts as texts } from './filter_texts'

/** Whether the user can save filters. Always false in the demo. */
export function useCanSaveFilters(): boolean {
  const isOn = useFeatureFlag('savedFiltersEnabled')
  const mode = useObservableValue(useDependency(SpecialModeUseCase).mode)
  return isOn && mode !== 'demo'
}

/**
 * Returns a function that asks for a name and saves a filter. Resolves to the saved filter, or to undefined if it
 * wasn't saved.
 */
export function useSaveFilter() {
  const feedback = useDependency(Feedback)
  const presets = useDependency(SavedFilterPresetBloc)
  return async (filter: FilterModel, event?: string): Promise<SavedFilterPresetModel | undefined> => {
    if (presets.isLimitReached) {
      await feedback.dialog(FilterLimitReachedDialog, undefined)
      return undefined
    }
    const name = await feedback.dialog(FilterNameDialog, presets.presets.value, { closesOnOutsideTap: false })
    if (name === undefined) return undefined
    feedback.clearMessage()
    const preset = presets.createPreset(filter, name, event)
    if (!preset) feedback.showMessage(texts.saveError, { type: 'error' })
    return preset
  }
}

const nameErrors = {
  empty: texts.emptyFieldError,
  tooLong: texts.invalidNameError,
  taken: texts.filterNameAlreadyExist,
} as const

export function getSavedFilterNameErrorMessage(
  name: string,
  others: readonly SavedFilterPresetModel[],
): string | undefined {
  const fault = getSavedFilterNameProblem(name, others)
  return fault && nameErrors[fault]
}

function FilterNameDialog({ argument: others, close }: DialogProps<readonly SavedFilterPresetModel[], string>) {
  const [name, setName] = useState<string>()
  const error = getSavedFilterNameErrorMessage(name ?? '', others)
  const save = () => error === undefined && close(name?.trim())
  return (
    <EditorDialog
      title={texts.nameYourFilter}
      place="top"
      canSave={error === undefined}
      onCancel={() => close()}
      onSave={save}
    >
      <TextField
        label={texts.enterFilterName}
        value={name ?? ''}
        onValue={setName}
        // Shows no error before the user has typed something.
        error={name === undefined ? undefined : error}
        autoFocus
        autoCapitalize="sentences"
        enterKeyHint="done"
        onKeyDown={event => event.key === 'Enter' && save()}
      />
    </EditorDialog>
  )
}

function FilterLimitReachedDialog({ close }: DialogProps) {
  return (
    <PlainDialog
      title={texts.limitReachedTitle}
      actions={<DialogTextButton label={texts.limitReachedAction} onPressed={close} />}
    >
      {texts.limitReachedMessage}
    </PlainDialog>
  )
}
