/*
 * Renders the form for one line, area or recorded path and turns its buttons into calls on
 * `MapShapeFormBloc`. Input goes to `form.change`, the draft emits, and the sheet renders again
 * with the new draft and the current getters of the form. Saving, deleting and leaving all end in
 * `close`, which acts only while the editor still shows this same form. A failed save or deletion
 * skips `close`, so the user's input stays on screen.
 */
import { useState } from 'react'
import { commonTexts } from '../../../kernel/common_texts'
import { Feedback } from '../../../kernel/feedback'
import { createLazyComponent } from '../../../kernel/lazy_component'
import { useDependency } from '../../../kernel/page_context'
import { useObservableValue } from '../../../kernel/state'
import { getTestIdAttributes } from '../../../kernel/test_attributes'
import { recordedWalkPathColors } from '../../../models/map_objects/argb_color'
import { getMapShapeSubtypeColors, getSubtypesOfMapShapeKind } from '../../../models/map_objects/map_shape'
import { measurementUnit } from '../../../storage/display_preferences'
import { useStoredPreference } from '../../../storage/preference_store'
import text from '../../../theme/text.module.css'
import { MultilineField } from '../../../widgets/fields/multiline_field'
import { TextField } from '../../../widgets/fields/text_field'
import { ConfirmationDialog } from '../../../widgets/frames/confirmation_dialog'
import { Button } from '../../../widgets/touch/button'
import { DateTimePickerRows } from './date_time_rows'
import { ColorPicker } from './map_object_color_sheet'
import { MapObjectEditorBloc } from './map_object_editor_bloc'
import type { MapShapeFormBloc } from './map_shape_form_bloc'
import { formatMapShapeSize, getMapShapeSize } from './map_shape_sizes'
import { mapShapeTexts as texts } from './map_shape_texts'
import { MapObjectChangedElsewhereError } from './marker_form_bloc'
import tiles from './marker_kind_picker.module.css'
import { MoreMarkerDetailsSection } from './more_marker_details_section'
import { LabeledValueRow, MapObjectSheetFrame, MapObjectSheetTitle } from './object_sheet'
import styles from './object_sheet.module.css'
import { mapObjectTexts } from './objects_texts'
import { ColorSwatch, SoilPropertiesView } from './soils_view'
import { useConfirmFormClose } from './use_confirm_form_close'
import { useMapObjectSaveErrorHandler } from './use_map_object_save_error_handler'
import { useMapShapeAnalytics } from './use_map_shape_analytics'

const ColorSheet = createLazyComponent(() => import('./map_object_color_sheet'))

interface MapShapeFormSheetProps {
  readonly form: MapShapeFormBloc
}

/** Form for a line, an area or a recorded path, either new or saved. */
export default function MapShapeFormSheet({ form }: MapShapeFormSheetProps) {
  // These are plain getters and fields, not observables. `kind` and `category` are fixed for the
  // life of the form, but `savedTool` and `shape` change when a save merges a newer version from
  // the server.
  const { savedTool, isWalk, kind, category, shape } = form
  // This subscription also keeps `hasChanges`, `isNameMissing` and `savedTool` up to date on
  // screen. The form emits a new draft object whenever one of them may have changed, even if no
  // field has, as with `change({})`.
  const draft = useObservableValue(form.draft)
  const editor = useDependency(MapObjectEditorBloc)
  const feedback = useDependency(Feedback)
  const trackTool = useMapShapeAnalytics()
  const handleSaveError = useMapObjectSaveErrorHandler()
  const [system] = useStoredPreference(measurementUnit)
  const saving = useObservableValue(form.saving)
  const isSaving = saving !== undefined
  // Holds back the error about a missing name until the user leaves the field or tries to save, so
  // that a new recorded path doesn't open with an error.
  const [isNameTouched, setNameTouched] = useState(false)
  const isNewWalk = isWalk && !savedTool
  // A recorded path has the kind `line`, so it needs its own key to get its own texts.
  const textKey = isWalk ? 'walk' : kind

  // Runs after a save, a deletion or a confirmed exit. The first two take time, and the editor may
  // have moved on by then.
  const close = () => {
    const now = editor.state.value
    // Compares the form instance as well as the state. If the user has already opened the form of
    // another object, a late call must not close that one.
    if (now.kind !== 'toolForm' || now.form !== form) return
    // The recording is dropped only here, once the new path is saved or discarded. Until then it
    // remains, so a failed save doesn't lose it.
    if (isNewWalk) void editor.walk.clear()
    editor.close()
  }
  const event = savedTool ? 'Map Tools_View Line_Edit_cancel' : 'Map Tools_Create Line_save_cancel'
  // The functions below read the form at the moment of the call, not at the last render. That
  // matters because a running save can change the answers, for example by recording an attempt
  // that makes `mayBeSaved` true.
  const { sheetKey, leave } = useConfirmFormClose({
    saving,
    stopSaving: () => form.stopSaving(),
    hasChanges: () => form.hasChanges,
    mayBeSaved: () => form.mayBeSaved,
    question: savedTool
      ? { title: mapObjectTexts.discardTitle, message: mapObjectTexts.discardText, action: mapObjectTexts.discard }
      : {
          title: isWalk ? texts.discardWalkTitle : texts.discardDrawingTitle,
          message: texts.discardDrawingText,
          action: texts.discard,
        },
    // The step becomes the ending of the event name: discarding a new drawing reports "Map
    // Tools_Create Line_save_cancel_yes", and keeping it ends in "_no". A discard reports the
    // object with the user's changes, the other steps the saved one. A new drawing has no saved
    // one, so only its size is reported.
    report: step => {
      const tool = step === 'discarded' ? form.tool : savedTool
      trackTool(event + { cancelled: '', discarded: '_yes', kept: '_no' }[step], tool ?? getMapShapeSize(form.tool))
    },
    close,
  })

  const save = async () => {
    // Comes before the check, so that pressing Save with an empty name shows the error at the
    // field instead of doing nothing visible.
    setNameTouched(true)
    if (form.isNameMissing) return
    // Reported before the request, so the event counts attempts, including failed ones and the
    // repeated save below.
    trackTool(savedTool ? 'Map Tools_View Line_Edit_Save' : 'Map Tools_Create Line_save_confirm', form.tool)
    feedback.clearMessage()
    try {
      await form.save()
      close()
    } catch (error) {
      // A true result means that the object should be saved again as a new one. Otherwise the form
      // stays open with the draft unchanged by this step.
      if (await handleSaveError(error, texts.notSaved[textKey])) {
        // Must run before the repeated save. It empties the marker ID, which makes the form send a
        // create request; without it, the save would again try to update the old object.
        form.convertToNew()
        await save()
      }
    }
  }
  // Asks first, then deletes the object as the server has it. Unsaved changes in the draft play no
  // part.
  const remove = async () => {
    trackTool('Map Tools_View Line_Edit_Delete', savedTool)
    const question = { title: texts.deleteTitle[kind], message: texts.deleteText, action: mapObjectTexts.delete }
    const isSure = await feedback.dialog(ConfirmationDialog, { ...question, tone: 'danger' })
    // The opening of the question and its answer are separate events, so a deletion that the user
    // calls off still leaves two reports.
    trackTool(`Map Tools_View Line_Edit_Delete_${isSure ? 'yes' : 'no'}`, savedTool)
    if (!isSure) return
    // Uses the saved name, not the one being typed, because that is the name of the object that
    // gets deleted. It is read before the request for use in both messages.
    const name = savedTool?.name ?? ''
    const messages = { done: texts.deleted(name), failed: texts.notDeleted(name) }
    try {
      // `close` is part of the awaited work, so that the form closes even if the user has stopped waiting.
      await feedback.whileLoading(form.delete().then(close), undefined, messages)
    } catch (error) {
      // An object that was changed elsewhere gets its own explanation, since the plain message
      // with the name wouldn't tell the user why it still exists.
      feedback.showFailure(
        error,
        error instanceof MapObjectChangedElsewhereError ? mapObjectTexts.changedElsewhere : messages.failed,
      )
    }
  }
  // Only the edit titles have an entry for soil, because a new shape is either a recorded path or
  // has the category `other`.
  const title = savedTool ? texts.titles.edit[category === 'soil' ? 'soil' : textKey] : texts.titles.new[textKey]
  // Takes the first soil only. Without soil data this is undefined, and the section with soil
  // properties is left out.
  const [soil] = savedTool?.soilsList?.soils ?? []
  return (
    <MapObjectSheetFrame
      key={sheetKey}
      label={title}
      isBusy={isSaving}
      onClose={leave}
      footer={
        <>
          <Button
            look="filled"
            disabled={!form.hasChanges}
            isWorking={isSaving}
            onClick={() => void save()}
            {...getTestIdAttributes('map_tool_save')}
          >
            {texts.save}
          </Button>
          <Button onClick={() => leave('back')}>{commonTexts.actionCancel}</Button>
        </>
      }
    >
      {isFullScreen => (
        <>
          <MapObjectSheetTitle title={title}>
            {savedTool && (
              <Button tone="danger" onClick={() => void remove()}>
                {mapObjectTexts.delete}
              </Button>
            )}
          </MapObjectSheetTitle>
          <TextField
            label={isWalk ? texts.name : mapObjectTexts.nameOptional}
            value={draft.name}
            autoComplete="off"
            enterKeyHint="done"
            maxLength={100}
            hasHelp={isWalk}
            error={isNameTouched && form.isNameMissing ? texts.nameMissing : undefined}
            onBlur={() => setNameTouched(true)}
            onValue={name => form.change({ name })}
          />
          <KindOrColor form={form} />
          <LabeledValueRow
            label={kind === 'area' ? texts.area : texts.length}
            value={formatMapShapeSize(kind, shape, system)}
          />
          <MoreMarkerDetailsSection isFullScreen={isFullScreen} startsOpen={savedTool !== undefined}>
            <MultilineField
              label={mapObjectTexts.story}
              value={draft.story}
              onValue={story => form.change({ story })}
            />
            <DateTimePickerRows
              label={mapObjectTexts.date}
              value={draft.observedAt}
              onChange={observedAt => form.change({ observedAt })}
            />
            {soil && <SoilPropertiesView soil={soil} isNamed />}
          </MoreMarkerDetailsSection>
        </>
      )}
    </MapObjectSheetFrame>
  )
}

/**
 * Lets the user choose the kind of a line or area, which determines its color. For a recorded path or an area with
 * soil data, the user chooses the color directly.
 */
function KindOrColor({ form }: MapShapeFormSheetProps) {
  // Has its own subscription, as the selected color or tile depends on the draft.
  const draft = useObservableValue(form.draft)
  const feedback = useDependency(Feedback)
  const { kind, category } = form
  // Choosing a color directly works only for categories other than `other`. For `other`,
  // `form.tool` ignores the draft's colors and derives them from the subtype.
  if (category === 'trackPath') {
    return (
      <ColorPicker
        label={texts.pathColor}
        colors={recordedWalkPathColors}
        value={draft.color}
        onChange={color => form.change({ color })}
      />
    )
  }
  if (category === 'soil') {
    const chooseColors = async () => {
      const { color, fillColor, fillOpacity } = draft
      // The sheet starts from the three current values and returns them together, so the map
      // changes once. Without a result, the draft stays as it was.
      const colors = await feedback.sheet(ColorSheet, { color, fillColor, fillOpacity })
      if (colors) form.change(colors)
    }
    return (
      <button type="button" className={`${styles.colors} ${text.bodyLarge}`} onClick={() => void chooseColors()}>
        {texts.soilColors}
        <ColorSwatch color={draft.fillColor} />
      </button>
    )
  }
  // Stores only the subtype and leaves `draft.color` alone. The tiles take their color from the
  // same function as `form.tool`, so they match the map. Choosing the original subtype again makes
  // the draft equal to the saved one, which disables Save if nothing else differs.
  return (
    <section className={tiles.picker}>
      <h3 className={text.titleMedium}>{texts.kind[kind]}</h3>
      <div className={tiles.tiles}>
        {getSubtypesOfMapShapeKind(kind).map(subtype => (
          <button
            key={subtype}
            type="button"
            className={tiles.tile}
            aria-pressed={subtype === draft.subtype}
            onClick={() => form.change({ subtype })}
          >
            <ColorSwatch kind={kind} color={getMapShapeSubtypeColors(kind, subtype).color} />
            <span className={text.bodySmall}>{texts.subtypes[subtype]}</span>
          </button>
        ))}
      </div>
    </section>
  )
}
