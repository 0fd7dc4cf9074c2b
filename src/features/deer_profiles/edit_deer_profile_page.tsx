/*
 * Shows the form that creates or edits a deer profile, and saves it through DeerProfileUseCase.
 * Input lives in local state. Its editable fields are serialized on every render: that string
 * decides whether there are unsaved changes and, for a new profile, is also what the phone stores.
 * After a save, the page closes with the ID of the profile. A request can go on after the user has
 * stopped waiting, so its outcome is also handled outside the loading step. The stored input is
 * shared with other visits, so code that writes or deletes it must consider whose input it is.
 */
import { useEffect, useState } from 'react'
import * as z from 'zod/mini'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { commonTexts } from '../../kernel/common_texts'
import { AppFailure } from '../../kernel/failure'
import { Feedback } from '../../kernel/feedback'
import { useDependency, usePageLeaveGuard, useRouter } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import { isShallowEqual } from '../../kernel/state'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import {
  DeerDetailedProfile,
  getEditableFieldsOfDeerProfile,
  serializeEditableDeerProfileFields,
} from '../../models/deer/deer_profile'
import {
  createCurrentSightingDateTime,
  createSightingDateTimeFromDate,
  type SightingDateTime,
} from '../../models/deer/sighting_date_time'
import { defineUserPreference, PreferenceStore } from '../../storage/preference_store'
import {
  getCurrentPhoneDate,
  getEarlierOfTwoDates,
  getLaterOfTwoDates,
  isDateAfter,
} from '../../utils/calendar_periods'
import { isDeepEqual } from '../../utils/is_deep_equal'
import { MultilineField } from '../../widgets/fields/multiline_field'
import { TextField } from '../../widgets/fields/text_field'
import { ConfirmationDialog } from '../../widgets/frames/confirmation_dialog'
import { ModeBanner } from '../../widgets/frames/demo_mode_banner'
import { PageFrame } from '../../widgets/frames/page_frame'
import { useSavingTracker } from '../../widgets/frames/use_saving_tracker'
import { showCustomDatePicker } from '../../widgets/pickers/custom_date_picker_dialog'
import { Button } from '../../widgets/touch/button'
import { AvatarPicker } from './avatar_picker'
import { formatDeerProfileDate } from './deer_dates'
import {
  type DeerAvatarChange,
  DeerProfileDraft,
  type DeerProfileSaveResult,
  DeerProfileUseCase,
} from './deer_profile_use_case'
import { deerProfilesTexts as texts } from './deer_profiles_texts'
import styles from './edit_deer_profile_page.module.css'
import { formatNumberAsInputText, isAllowedNumberInput, parseNumberInput } from './number_input'

/**
 * Without a profile, the page creates one. Only then is the stored input read, written or deleted.
 */
type Argument = { readonly profile?: DeerDetailedProfile }

/** The form of a new profile that isn't saved yet. Stored, since the phone may close the app at any time. */
const storedDraft = defineUserPreference('new_deer', z.optional(z.record(z.string(), z.unknown())), undefined)
/**
 * A new profile has no ID yet, so 0 fills in for it. If the stored input doesn't match the schema,
 * safeParse gives undefined instead of throwing, and the form starts empty.
 */
const readStoredDraft = (stored: object | undefined) =>
  DeerDetailedProfile.safeParse({ deerProfileId: 0, ...stored }).data

/**
 * The earliest day that both date pickers offer.
 */
const oldestSighting = Temporal.PlainDate.from('2000-01-01')

/**
 * Messages by the picture's part of the save result. The profile itself is saved in all three
 * cases, so a picture error doesn't keep the page open.
 */
const avatarErrors = { done: undefined, notSaved: texts.pictureNotSaved, notRemoved: texts.pictureNotRemoved }

/** Creates or edits a deer profile. */
export default function EditDeerProfilePage({ argument: { profile }, close }: PageProps<Argument, number>) {
  const useCase = useDependency(DeerProfileUseCase)
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  const router = useRouter()
  const preferences = useDependency(PreferenceStore)
  // Created once per visit, so a second attempt after a failed save passes the same draft object
  // to the use case.
  const [draft] = useState(() => new DeerProfileDraft(profile))
  // The baseline for detecting changes. It ignores the stored input, so a restored form that
  // differs from it counts as changed at once, and leaving asks for confirmation even if the user
  // has typed nothing in this visit.
  const [initialData] = useState(() => getEditableFieldsOfDeerProfile(profile, createCurrentSightingDateTime()))
  // For a new profile, the form starts with the unsaved input of the last visit, which is stored on the phone. If
  // another new profile is still being saved, the stored input belongs to that profile, so this form starts empty.
  const [initialProfile] = useState(
    () => profile ?? (useCase.isCreating ? undefined : readStoredDraft(preferences.of(storedDraft).value)),
  )
  // Takes the date from the baseline instead of reading the clock again, since a slightly later
  // time could look like a change.
  const [data, setData] = useState(() =>
    initialProfile ? getEditableFieldsOfDeerProfile(initialProfile, initialData.dateLastSeen) : initialData,
  )
  // The numbers are kept as typed and parsed on each render. Keeping only the number would turn
  // "2," into "2" before the user could type the next digit. "2,5" is parsed as 2.5, a lone comma
  // as undefined.
  const [age, setAge] = useState(() => formatNumberAsInputText(initialProfile?.estimatedAge))
  const [score, setScore] = useState(() => formatNumberAsInputText(initialProfile?.estimatedScore))
  // The picture change isn't part of the serialized fields. It is therefore not restored on the
  // next visit, and the leave guard has to check it separately.
  const [avatar, setAvatar] = useState<DeerAvatarChange>('keep')
  // Delays the error about a missing name until the user has changed a field, so a new form
  // doesn't open with an error.
  const [isTouched, setIsTouched] = useState(false)
  const form = { data, age, score, avatar }
  const dataWithNumbers = { ...data, estimatedAge: parseNumberInput(age), estimatedScore: parseNumberInput(score) }
  // As a string, this is compared by value, so the effect below runs when the content changes and
  // not after every render. Numbers are compared as parsed: "2" and "2," both give 2, so they
  // count as equal.
  const serialized = JSON.stringify(serializeEditableDeerProfileFields(dataWithNumbers))
  const hasChanges = serialized !== JSON.stringify(serializeEditableDeerProfileFields(initialData))
  useEffect(() => {
    // While another new profile is being saved, the stored input belongs to it, and an unchanged
    // form must not delete it. As soon as this form has changes, they replace that input.
    if (profile || (!hasChanges && useCase.isCreating)) return
    preferences.set(storedDraft, hasChanges ? JSON.parse(serialized) : undefined)
  }, [preferences, useCase, profile, hasChanges, serialized])
  /** The form content, if it was saved after the user had stopped waiting. */
  const [savedLate, setSavedLate] = useState<typeof form>()
  // Compares what is in the form now with what was in it when the user pressed the save button. A
  // different picture alone is enough to keep the page open.
  const isSaved = savedLate !== undefined && isShallowEqual(form, savedLate)
  useEffect(() => {
    // Close the page once the form is saved. It stays open if the user has made further changes.
    if (isSaved) close()
  }, [isSaved, close])
  const saving = useSavingTracker()
  const isNamed = data.name.trim() !== ''
  const change = (changed: Partial<typeof data>) => {
    setIsTouched(true)
    setData(previous => ({ ...previous, ...changed }))
  }
  const changeNumber = (set: (typed: string) => void) => (typed: string) => {
    setIsTouched(true)
    set(typed)
  }
  /** Sets the date of the last sighting. If the date of the first sighting is later, both get the same date. */
  const setLastSeen = (dateLastSeen: SightingDateTime) => {
    // Example: with a first sighting on May 10, choosing May 3 as the last one sets both to May 3.
    // The other direction needs no such step, as the picker of the first sighting ends at the last
    // one.
    const isBefore = isDateAfter(first, dateLastSeen.wall.toPlainDate())
    change({ dateLastSeen, ...(isBefore && { dateFirstSeen: dateLastSeen }) })
  }

  // Resolves to whether the user may leave. Closing the dialog without an answer counts as
  // staying.
  usePageLeaveGuard(async () => {
    if (!hasChanges && avatar === 'keep') return true
    // The request goes on without the page, so nothing is lost if exactly this content is being
    // saved. Content changed since then still needs the question below.
    if (saving.isSaving(form)) return true
    const question = {
      title: texts.discardTitle,
      message: texts.discardMessage,
      decline: texts.keepEditing,
      action: texts.discard,
      tone: 'danger',
    } as const
    if (!(await feedback.dialog(ConfirmationDialog, question))) return false
    // Otherwise the discarded input would reappear in the next new profile.
    if (!profile) preferences.set(storedDraft, undefined)
    return true
  })

  const save = async () => {
    // The request is tracked with the form as typed, so that the leave guard can recognize it,
    // while the use case receives the parsed numbers.
    const request = saving.track(form, useCase.save(draft, dataWithNumbers, avatar))
    // Used for a save that finishes in time and for a late one.
    const handleSaved = (saved: DeerProfileSaveResult) => {
      // The new profile is saved, so delete its form content from the phone. But keep different form content: it
      // belongs to another new profile that the user has started since.
      if (!profile && isDeepEqual(preferences.of(storedDraft).value, JSON.parse(serialized)))
        preferences.set(storedDraft, undefined)
      // These values come from the render in which saving began, so a late result is reported with
      // the name that was sent, even if the field has changed since.
      const properties = { 'Deer name': data.name, 'Deer ID': saved.id }
      analytics.track(profile ? 'deer_profiles_edit' : 'deer_profiles_create', properties)
      // Only a new picture is an object. Keeping the old one is a plain string and isn't counted.
      if (saved.avatar === 'done' && typeof avatar === 'object') analytics.track('Deer_profiles Add avatar', properties)
      const avatarError = avatarErrors[saved.avatar]
      if (avatarError) feedback.showMessage(avatarError, { type: 'error' })
    }
    try {
      const messages = { done: texts.saved(data.name), failed: texts.saveFailed(data.name) }
      const saved = await feedback.whileLoading(request, undefined, messages)
      handleSaved(saved)
      close(saved.id)
    } catch (error) {
      const isGone = AppFailure.from(error).isNotFound
      feedback.showFailure(error, isGone ? texts.goneElsewhere : texts.saveFailed(data.name))
      const handleLateSuccess = (saved: DeerProfileSaveResult) => {
        handleSaved(saved)
        setSavedLate(form)
      }
      // If saving fails after the user has left, the form is restored when they create the next profile.
      const restoreDraft = () => {
        // Writes only if nothing is stored, so that the input of a profile started in the meantime
        // isn't overwritten.
        if (!profile && !preferences.of(storedDraft).value) preferences.set(storedDraft, JSON.parse(serialized))
      }
      // The error may only mean that the user has stopped waiting. The request is still running then, so this handles
      // its result later.
      request.then(handleLateSuccess, restoreDraft)
    }
  }

  const today = getCurrentPhoneDate()
  // Calendar days without the time of day, since the limits of the pickers and the order of the
  // sightings depend on days only.
  const [first, last] = [data.dateFirstSeen, data.dateLastSeen].map(({ wall }) => wall.toPlainDate()) as [
    Temporal.PlainDate,
    Temporal.PlainDate,
  ]
  return (
    <PageFrame
      title={profile ? texts.editTitle : texts.newTitle}
      banner={<ModeBanner />}
      bottom={
        <>
          <Button look="filled" disabled={!isNamed} onClick={() => void save()} {...getTestIdAttributes('deer_save')}>
            {profile ? texts.save : texts.create}
          </Button>
          <Button onClick={() => void router.maybePop()}>{commonTexts.actionCancel}</Button>
        </>
      }
    >
      <div className={styles.form}>
        <AvatarPicker stored={profile?.avatarUrl} change={avatar} onChange={setAvatar} />
        <TextField
          label={texts.name}
          value={data.name}
          maxLength={60}
          autoComplete="off"
          autoCapitalize="sentences"
          error={isTouched && !isNamed ? texts.nameMissing : undefined}
          onValue={name => change({ name })}
        />
        <div className={styles.pair}>
          <DateField
            label={texts.dateFirstSeen}
            value={data.dateFirstSeen}
            first={oldestSighting}
            last={getEarlierOfTwoDates(last, today)}
            onChange={dateFirstSeen => change({ dateFirstSeen })}
          />
          <DateField
            label={texts.dateLastSeen}
            value={data.dateLastSeen}
            first={oldestSighting}
            last={today}
            onChange={setLastSeen}
          />
          <NumberField label={texts.estimatedAge} value={age} onValue={changeNumber(setAge)} />
          <NumberField label={texts.estimatedScore} value={score} onValue={changeNumber(setScore)} />
        </div>
        <TextField
          label={texts.huntingProperty}
          value={data.huntingProperty}
          maxLength={60}
          autoCapitalize="sentences"
          onValue={huntingProperty => change({ huntingProperty })}
        />
        <MultilineField
          label={texts.summary}
          value={data.summary}
          maxLength={800}
          autoCapitalize="sentences"
          onValue={summary => change({ summary })}
        />
      </div>
    </PageFrame>
  )
}

interface DateFieldProps {
  readonly label: string
  readonly value: SightingDateTime
  readonly first: Temporal.PlainDate
  readonly last: Temporal.PlainDate
  readonly onChange: (time: SightingDateTime) => void
}

/**
 * A read-only text field that opens a date picker when clicked or operated by keyboard. Closing
 * the picker without a choice leaves the value as it is.
 */
function DateField({ label, value, first, last, onChange }: DateFieldProps) {
  const feedback = useDependency(Feedback)
  const pick = async () => {
    const day = value.wall.toPlainDate()
    // The limits can be reversed, for example if the last sighting is in 1999 and the first
    // allowed day is 2000-01-01. The range then shrinks to the single day `last`.
    const bounds = { first: isDateAfter(first, last) ? last : first, last }
    // Moves the current value into the range: May 20 becomes May 15 if that is the last allowed
    // day.
    const initialDate = getLaterOfTwoDates(bounds.first, getEarlierOfTwoDates(day, last))
    const picked = await showCustomDatePicker(feedback, { bounds, initialDate, headerHelpText: label })
    if (picked) onChange(createSightingDateTimeFromDate(picked))
  }
  return (
    <TextField
      label={label}
      value={formatDeerProfileDate(value)}
      onValue={() => {}}
      readOnly
      aria-haspopup="dialog"
      onClick={() => void pick()}
      onKeyDown={event => {
        // Other keys keep their normal effect, so Tab still moves on to the next field.
        if (event.key !== 'Enter' && event.key !== ' ') return
        event.preventDefault()
        void pick()
      }}
    />
  )
}

interface NumberFieldProps {
  readonly label: string
  readonly value: string
  readonly onValue: (text: string) => void
}

/**
 * Input that can't become a number, such as "-3" or "1.2.3", isn't passed on, so the field keeps
 * its previous text.
 */
function NumberField({ onValue, ...field }: NumberFieldProps) {
  return (
    <TextField
      {...field}
      inputMode="decimal"
      autoComplete="off"
      maxLength={10}
      onValue={typed => isAllowedNumberInput(typed) && onValue(typed)}
    />
  )
}
