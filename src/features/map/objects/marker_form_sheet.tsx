import { Copy, MapPin } from 'lucide-react'
import { type FocusEvent, useState } from 'react'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { commonTexts } from '../../../kernel/common_texts'
import { Feedback } from '../../../kernel/feedback'
import { createLazyComponent } from '../../../kernel/lazy_component'
import { useDependency } from '../../../kernel/page_context'
import { useObservableValue } from '../../../kernel/state'
import { getTestIdAttributes } from '../../../kernel/test_attributes'
import { MarkerWeapon } from '../../../models/map_objects/marker_model'
import { PreferenceStore } from '../../../storage/preference_store'
import text from '../../../theme/text.module.css'
import { MultilineField } from '../../../widgets/fields/multiline_field'
import { TextField } from '../../../widgets/fields/text_field'
import { ChoiceDialog } from '../../../widgets/frames/choice_dialog'
import { ConfirmationDialog } from '../../../widgets/frames/confirmation_dialog'
import { SettingRow } from '../../../widgets/setting_rows/setting_row'
import { Button, IconButton } from '../../../widgets/touch/button'
import { saveRecentMarkerKind } from './data/map_object_choices'
import { DatePickerRow, type DateTimePickerAnalyticsAction, DateTimePickerRows } from './date_time_rows'
import { MapObjectEditorBloc } from './map_object_editor_bloc'
import {
  changeRainChartStartDay,
  findInvalidCoordinates,
  getRainChartMaxEndDate,
  getVisibleMarkerFormFields,
  type MarkerPhoto,
  normalizeDecimalInput,
  parseMarkerDraftCoordinates,
} from './marker_draft'
import { trackMarkerFieldAnalyticsEvent, trackMarkerFormAnalyticsEvent, trackMarkerSaved } from './marker_events'
import { MapObjectChangedElsewhereError, type MarkerFormBloc } from './marker_form_bloc'
import { MarkerMapPinIcon } from './marker_icons'
import { MarkerKindPicker } from './marker_kind_picker'
import { MarkerPhotoList } from './marker_photo_list'
import { MarkerFormWeatherSection } from './marker_weather'
import { MoreMarkerDetailsSection } from './more_marker_details_section'
import { LabeledValueRow, MapObjectSheetFrame, MapObjectSheetTitle } from './object_sheet'
import styles from './object_sheet.module.css'
import { getMarkerDateFieldLabel, mapObjectTexts as texts } from './objects_texts'
import { useConfirmFormClose } from './use_confirm_form_close'
import { formatCoordinates, useCopyCoordinates } from './use_copy_coordinates'
import { useMapObjectSaveErrorHandler } from './use_map_object_save_error_handler'

const ColorSheet = createLazyComponent(() => import('./map_object_color_sheet'))

interface MarkerFormSheetProps {
  readonly form: MarkerFormBloc
}

/** Form for a new or saved marker. Only its kind and location are required; details can be added later. */
export default function MarkerFormSheet({ form }: MarkerFormSheetProps) {
  const { savedMarker, sending } = useObservableValue(form.state)
  const editor = useDependency(MapObjectEditorBloc)
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  const preferences = useDependency(PreferenceStore)
  const handleSaveError = useMapObjectSaveErrorHandler()
  const saving = useObservableValue(form.saving)
  const isSaving = saving !== undefined
  const close = () => {
    const now = editor.state.value
    if (now.kind === 'markerForm' && now.form === form) editor.close()
  }
  const { sheetKey, leave } = useConfirmFormClose({
    saving,
    stopSaving: () => form.stopSaving(),
    hasChanges: () => form.hasChanges,
    mayBeSaved: () => form.mayBeSaved,
    question: { title: texts.discardTitle, message: texts.discardText, action: texts.discard },
    report: step => trackMarkerFormAnalyticsEvent(analytics, form, step),
    close,
  })

  const save = async () => {
    feedback.clearMessage()
    const isNew = form.state.value.savedMarker === undefined
    try {
      const { newPhotos, failedPhotos, isEverythingSaved } = await form.save()
      trackMarkerSaved(analytics, form, isNew)
      const { type, subtype } = form.draft
      if (isNew) saveRecentMarkerKind(preferences, type, subtype)
      if (failedPhotos > 0)
        feedback.showMessage(texts.photosMissing(failedPhotos, newPhotos), { type: 'error', force: true })
      else if (isEverythingSaved) close()
    } catch (error) {
      if (await handleSaveError(error, texts.markerNotSaved)) {
        form.convertToNew()
        await save()
      }
    }
  }

  const remove = async () => {
    analytics.track('Map Marker_Edit_Delete')
    const question = { title: texts.deleteMarkerTitle, message: texts.deleteMarkerText, action: texts.delete }
    const isSure = await feedback.dialog(ConfirmationDialog, { ...question, tone: 'danger' })
    analytics.track(isSure ? 'Map Marker_Edit_Delete_Yes' : 'Map Marker_Edit_Delete_No')
    if (!isSure) return
    try {
      const messages = { done: texts.markerDeleted, failed: texts.markerNotDeleted }
      // Pass `close` as a part of the work instead of calling it afterwards. If the user dismisses the progress
      // indicator, `whileLoading` rejects, but the work continues and still closes the form.
      await feedback.whileLoading(form.delete().then(close), undefined, messages)
    } catch (error) {
      feedback.showFailure(
        error,
        error instanceof MapObjectChangedElsewhereError ? texts.changedElsewhere : texts.markerNotDeleted,
      )
    }
  }

  const showsProgress = sending !== undefined && sending.of > 1
  const canSave = useObservableValue(form.state, () => form.canSave)
  return (
    <MapObjectSheetFrame
      key={sheetKey}
      label={savedMarker ? texts.editMarker : texts.newMarker}
      onClose={leave}
      footer={
        <>
          <Button
            look="filled"
            disabled={!canSave}
            isWorking={isSaving && !showsProgress}
            ignoresTaps={showsProgress}
            onClick={() => void save()}
            {...getTestIdAttributes('marker_save')}
          >
            {showsProgress ? texts.photoOf(sending.photo, sending.of) : texts.save}
          </Button>
          <Button onClick={() => leave('back')}>{commonTexts.actionCancel}</Button>
        </>
      }
    >
      {isFullScreen => (
        <>
          <MapObjectSheetTitle title={savedMarker ? texts.editMarker : texts.newMarker}>
            {savedMarker && (
              <Button tone="danger" onClick={() => void remove()}>
                {texts.delete}
              </Button>
            )}
          </MapObjectSheetTitle>
          <MarkerKindPicker form={form} />
          <NameField form={form} />
          <Place form={form} />
          <Advanced form={form} isFullScreen={isFullScreen} />
        </>
      )}
    </MapObjectSheetFrame>
  )
}

function NameField({ form }: MarkerFormSheetProps) {
  const { name, subtype } = useObservableValue(form.state, ({ draft }) => draft)
  return (
    <TextField
      label={subtype === '' ? texts.name : texts.nameOptional}
      value={name}
      hasHelp={false}
      autoComplete="off"
      enterKeyHint="done"
      maxLength={100}
      onValue={name => form.change({ name })}
    />
  )
}

/** The marker's coordinates, or two fields to type them. */
function Place({ form }: MarkerFormSheetProps) {
  const { draft, savedMarker } = useObservableValue(form.state)
  const [touched, setTouched] = useState<readonly string[]>([])
  const editor = useDependency(MapObjectEditorBloc)
  const analytics = useDependency(AnalyticsUseCase)
  const copy = useCopyCoordinates()
  const place = parseMarkerDraftCoordinates(draft)
  const copyPlace = () => {
    if (!place) return
    trackMarkerFormAnalyticsEvent(analytics, form, 'copied')
    void copy(place)
  }
  const move = () => {
    analytics.track('Map Marker_Edit_Location')
    editor.toggleMoving()
  }
  const line = (
    <LabeledValueRow label={texts.coordinates} value={place && formatCoordinates(place)}>
      <span>
        {savedMarker && <IconButton icon={MapPin} aria-label={texts.move} onClick={move} />}
        <IconButton icon={Copy} aria-label={texts.copyCoordinates} onClick={copyPlace} />
      </span>
    </LabeledValueRow>
  )
  if (form.source === 'coordinate') {
    const faults = findInvalidCoordinates(draft)
    const field = (key: 'lat' | 'lon', fault: 'latitude' | 'longitude') => (
      <TextField
        label={texts[fault]}
        value={draft[key]}
        inputMode="text"
        autoComplete="off"
        enterKeyHint="next"
        error={touched.includes(key) && faults.includes(fault) ? texts[`${fault}Error`] : undefined}
        onBlur={() => setTouched([...touched, key])}
        onValue={typed => {
          const clean = normalizeDecimalInput(typed)
          if (clean !== undefined) form.change({ [key]: clean })
        }}
      />
    )
    return (
      <>
        <div className={styles.pair}>
          {field('lat', 'latitude')}
          {field('lon', 'longitude')}
        </div>
        {savedMarker && line}
      </>
    )
  }
  return line
}

function Advanced({ form, isFullScreen }: MarkerFormSheetProps & { readonly isFullScreen: boolean }) {
  const { draft, savedMarker } = useObservableValue(form.state)
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  const fields = getVisibleMarkerFormFields(draft)
  if (draft.subtype === '' || !fields.hasAny) return null

  const chooseWeapon = async () => {
    const options = MarkerWeapon.members
    const textOf = (weapon: MarkerWeapon) => texts.weapons[weapon]
    trackMarkerFieldAnalyticsEvent(analytics, form, 'Weapon Used')
    const weapon = await feedback.dialog(ChoiceDialog<MarkerWeapon>, {
      title: texts.weapon,
      options,
      value: draft.weapon ?? 'none',
      textOf,
    })
    if (weapon) {
      form.change({ weapon: weapon === 'none' ? undefined : weapon })
      // The typo "Wepon" is part of this event's name in analytics, so it has to stay.
      trackMarkerFieldAnalyticsEvent(analytics, form, 'Weapon Used_Change Wepon', { 'Weapon Used': textOf(weapon) })
    }
    trackMarkerFieldAnalyticsEvent(analytics, form, 'Weapon Used_Close')
  }
  const chooseColors = async () => {
    const { color, fillColor, fillOpacity, subtype } = draft
    trackMarkerFormAnalyticsEvent(analytics, form, 'color')
    const colors = await feedback.sheet(ColorSheet, { color, fillColor, fillOpacity, subtype })
    if (!colors) return trackMarkerFormAnalyticsEvent(analytics, form, 'colorKept')
    form.change(colors)
    trackMarkerFormAnalyticsEvent(analytics, form, 'colorSaved', {
      'Fill Color': `#${colors.fillColor}`,
      'Fill Opacity': colors.fillOpacity * 10,
      'Marker Color': `#${colors.color}`,
    })
  }
  const removePhoto = async ({ key }: MarkerPhoto) => {
    const question = { title: texts.removePhotoTitle, message: texts.removePhotoText, action: texts.delete }
    trackMarkerFieldAnalyticsEvent(analytics, form, 'Photos_Delete')
    if (savedMarker && !(await feedback.dialog(ConfirmationDialog, { ...question, tone: 'danger' }))) {
      return trackMarkerFieldAnalyticsEvent(analytics, form, 'Photos_Delete_No')
    }
    form.removePhoto(key)
    trackMarkerFormAnalyticsEvent(analytics, form, 'photoRemoved')
  }
  const trackDate = (part: 'Date' | 'Time', step: DateTimePickerAnalyticsAction) => {
    if (step === 'Open') return trackMarkerFieldAnalyticsEvent(analytics, form, part === 'Date' ? 'Date' : 'Date_Time')
    if (part === 'Time') return trackMarkerFieldAnalyticsEvent(analytics, form, `Date_Time_${step}`)
    if (step !== 'Ok')
      return trackMarkerFieldAnalyticsEvent(analytics, form, step === 'Edit' ? 'Date_Edit' : 'Date_Edit_Cancel')
    const { month, year } = Temporal.PlainDateTime.from(form.draft.observedAt)
    trackMarkerFieldAnalyticsEvent(analytics, form, 'Date_Edit_Ok', { Month: String(month), Year: String(year) })
  }
  /** Returns event handlers that track when the focus enters and leaves a field or a group of fields. */
  const trackFocus = (field: 'Story' | 'Quantity' | 'Measurements') => ({
    onFocus: ({ currentTarget, relatedTarget }: FocusEvent) => {
      if (!currentTarget.contains(relatedTarget)) trackMarkerFieldAnalyticsEvent(analytics, form, field)
    },
    onBlur: ({ currentTarget, relatedTarget }: FocusEvent) => {
      if (!currentTarget.contains(relatedTarget)) trackMarkerFieldAnalyticsEvent(analytics, form, `${field}_Close`)
    },
  })
  const setInteger = (key: 'estimatedAge' | 'weight' | 'quantity') => (typed: string) => {
    if (/^\d{0,5}$/.test(typed)) form.change({ [key]: typed })
  }
  const number = { inputMode: 'numeric', autoComplete: 'off', hasHelp: false } as const
  // If the user has just moved the marker, the section with further details starts collapsed. Otherwise the sheet
  // would cover the marker.
  const wasMoved = savedMarker !== undefined && form.source !== undefined
  return (
    <MoreMarkerDetailsSection
      isFullScreen={isFullScreen}
      startsOpen={!wasMoved && (savedMarker !== undefined || draft.story !== '' || draft.photos.length > 0)}
      onOpen={() => trackMarkerFormAnalyticsEvent(analytics, form, 'advanced')}
      onFold={() => savedMarker && analytics.track('Map Marker_Edit_Advance_Close')}
    >
      {fields.hasStory && (
        <MultilineField
          label={draft.type === 'stands' ? texts.notes : texts.story}
          value={draft.story}
          {...trackFocus('Story')}
          onValue={story => form.change({ story })}
        />
      )}
      {fields.hasPhotos && (
        <section className={styles.section}>
          <h3 className={text.titleMedium}>{texts.photos(draft.photos.length)}</h3>
          <MarkerPhotoList
            photos={draft.photos}
            onPick={() => trackMarkerFormAnalyticsEvent(analytics, form, 'photos')}
            onRemove={photo => void removePhoto(photo)}
            onAdd={files => {
              form.addPhotos(files)
              trackMarkerFormAnalyticsEvent(analytics, form, 'photosAdded')
            }}
          />
        </section>
      )}
      {fields.hasDate && (
        <DateTimePickerRows
          label={getMarkerDateFieldLabel(draft.type)}
          value={draft.observedAt}
          onChange={fields.isDateEditable ? observedAt => form.change({ observedAt }) : undefined}
          onStep={trackDate}
        />
      )}
      {fields.hasQuantity && (
        <TextField
          {...number}
          {...trackFocus('Quantity')}
          label={texts.quantity}
          value={draft.quantity}
          onValue={setInteger('quantity')}
        />
      )}
      {fields.hasMeasurements && (
        <div className={styles.pair} {...trackFocus('Measurements')}>
          <TextField
            {...number}
            label={texts.estimatedAge}
            value={draft.estimatedAge}
            onValue={setInteger('estimatedAge')}
          />
          <TextField {...number} label={texts.weight} value={draft.weight} onValue={setInteger('weight')} />
        </div>
      )}
      {fields.hasWeapon && (
        <div className={styles.bleed}>
          <SettingRow
            name={texts.weapon}
            value={texts.weapons[draft.weapon ?? 'none']}
            onOpen={() => void chooseWeapon()}
          />
        </div>
      )}
      {fields.isRain && (
        <div className={styles.bleed}>
          <DatePickerRow
            label={texts.rainFrom}
            day={draft.rain.start}
            onChange={start => form.change({ rain: changeRainChartStartDay(draft.rain, start) })}
          />
          <DatePickerRow
            label={texts.rainTo}
            day={draft.rain.end}
            first={Temporal.PlainDate.from(draft.rain.start)}
            last={getRainChartMaxEndDate(draft.rain.start)}
            onChange={end => form.change({ rain: { ...draft.rain, end } })}
          />
        </div>
      )}
      <button type="button" className={`${styles.colors} ${text.bodyLarge}`} onClick={() => void chooseColors()}>
        {texts.color}
        <MarkerMapPinIcon {...draft} />
      </button>
      {fields.hasWeather && <MarkerFormWeatherSection {...draft} request={form.weather} />}
    </MoreMarkerDetailsSection>
  )
}
