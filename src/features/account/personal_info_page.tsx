import { CircleUserRound } from 'lucide-react'
import { type FormEvent, useId, useRef, useState } from 'react'
import { CloudProvider } from '../../cloud/cloud_provider'
import { useStoredServerData } from '../../cloud/use_server_data'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { ProfileUseCase } from '../../domain/session/profile_use_case'
import { commonTexts } from '../../kernel/common_texts'
import { Feedback } from '../../kernel/feedback'
import { useDependency, usePageLeaveGuard, useRouter } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import { validateAll } from '../../utils/text_field_validator'
import { FormTextField, focusNextFieldOnEnter, useFormErrorVisibility } from '../../widgets/fields/form_text_field'
import type { PhoneNumberError } from '../../widgets/fields/phone_number'
import { PhoneNumberField } from '../../widgets/fields/phone_number_field'
import { TextField } from '../../widgets/fields/text_field'
import { ModeBanner } from '../../widgets/frames/demo_mode_banner'
import { PageFrame } from '../../widgets/frames/page_frame'
import { UnsavedChangesDialog } from '../../widgets/frames/unsaved_changes_dialog'
import { useSavingTracker } from '../../widgets/frames/use_saving_tracker'
import { LinkRow } from '../../widgets/setting_rows/link_row'
import { LoadableView } from '../../widgets/states/loadable_view'
import { RowsSkeleton } from '../../widgets/states/rows_skeleton'
import { Button } from '../../widgets/touch/button'
import { changePasswordRoute } from './account_routes'
import { accountTexts as texts } from './account_texts'
import styles from './form.module.css'

/** The fields that the user has edited. All other fields show the latest data from the server. */
interface EditedFields {
  readonly name?: string
  readonly lastName?: string
  readonly mobilePhone?: string
}

const backEvents = { save: 'Personal Info_Back_Save', leave: 'Personal Info_Back_Leave' } as const

/** Edits the user's name and phone number, and opens the page to change the password. */
export default function PersonalInfoPage({ close }: PageProps) {
  const profiles = useDependency(ProfileUseCase)
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  const profile = useStoredServerData(profiles.request, profiles.profile)
  const { data } = profile
  const [edited, setEdited] = useState<EditedFields>({})
  const [phoneProblem, setPhoneProblem] = useState<PhoneNumberError>()
  /**
   * The initial number in the phone field, also used as the field's React key. The key mustn't change while the user is
   * typing, because React would then create a new field without focus.
   */
  const [firstPhone, setFirstPhone] = useState<string>()
  const id = useId()
  const form = useRef<HTMLFormElement>(null)
  const { wasSubmitted, showMissing } = useFormErrorVisibility(form)
  const saving = useSavingTracker()

  const saved = { name: data?.name ?? '', lastName: data?.lastName ?? '', mobilePhone: data?.mobilePhone ?? '' }
  const shown = { ...saved, ...edited }
  const [name, lastName] = [shown.name.trim(), shown.lastName.trim()]
  const changes = {
    ...(name !== saved.name && { name }),
    ...(lastName !== saved.lastName && { lastName }),
    ...(shown.mobilePhone !== saved.mobilePhone && { mobilePhone: shown.mobilePhone || null }),
  }
  const hasChanges = data !== undefined && Object.keys(changes).length > 0
  const problems = { name: problemOf(shown.name, saved.name), lastName: problemOf(shown.lastName, saved.lastName) }
  const isPhoneWrong = shown.mobilePhone !== '' && edited.mobilePhone !== undefined && phoneProblem !== undefined
  const isValid = !problems.name && !problems.lastName && !isPhoneWrong

  const save = async (event: 'Personal Info_Save' | 'Personal Info_Back_Save') => {
    if (!isValid) return showMissing()
    analytics.track(event)
    const messages = { done: texts.accountPersonalInfoWasSaved, failed: texts.accountPersonalInfoWasNotSaved }
    const update = saving.track(changes, profiles.updateProfile(changes))
    if (!(await feedback.change(update, messages, { showsSuccess: true }))) return
    void analytics.updateUserProperties()
    close()
  }
  usePageLeaveGuard(async () => {
    analytics.track('Personal Info_Back')
    if (!hasChanges || saving.isSaving(changes)) return true
    const choice = await feedback.dialog(UnsavedChangesDialog, undefined, { closesOnOutsideTap: false })
    if (choice === 'save') await save(backEvents.save)
    else analytics.track(choice ? backEvents.leave : 'Personal Info_Back_Cancel')
    return choice === 'leave'
  })
  const submit = (event: FormEvent) => {
    event.preventDefault()
    void save('Personal Info_Save')
  }
  const nameField = (field: 'name' | 'lastName', label: string, autoComplete: string) => (
    <FormTextField
      label={label}
      autoComplete={autoComplete}
      autoCapitalize="words"
      enterKeyHint="next"
      maxLength={30}
      value={shown[field]}
      onValue={value => setEdited({ ...edited, [field]: value })}
      problem={problems[field]}
      wasSubmitted={wasSubmitted}
    />
  )
  return (
    <PageFrame
      title={texts.accountPersonalInformation}
      banner={<ModeBanner />}
      bottom={
        <Button type="submit" form={id} look="filled" disabled={!hasChanges}>
          {texts.actionSave}
        </Button>
      }
    >
      <LoadableView
        value={profile}
        skeleton={<RowsSkeleton />}
        failed={texts.accountPersonalInfoCannotBeLoaded}
        failedIcon={CircleUserRound}
        onRetry={() => void profiles.request.reload()}
      >
        {({ email }) => (
          <>
            <form
              id={id}
              ref={form}
              className={styles.fields}
              onSubmit={submit}
              onKeyDown={focusNextFieldOnEnter}
              noValidate
            >
              {nameField('name', texts.firstName, 'given-name')}
              {nameField('lastName', texts.lastName, 'family-name')}
              <PhoneNumberField
                key={firstPhone ?? saved.mobilePhone}
                initialNumber={shown.mobilePhone}
                isOptional
                wasSubmitted={wasSubmitted}
                onNumber={(mobilePhone, problem) => {
                  setFirstPhone(firstPhone ?? saved.mobilePhone)
                  setEdited({ ...edited, mobilePhone })
                  setPhoneProblem(problem)
                }}
              />
              <TextField label={texts.email} value={email ?? ''} onValue={() => {}} disabled />
            </form>
            <PasswordRow />
          </>
        )}
      </LoadableView>
    </PageFrame>
  )
}

function PasswordRow() {
  const analytics = useDependency(AnalyticsUseCase)
  const feedback = useDependency(Feedback)
  const cloud = useDependency(CloudProvider)
  const router = useRouter()
  const open = async () => {
    analytics.track('Personal Info_Change Password')
    if (cloud.isDemoMode) return feedback.showMessage(commonTexts.notSupportedInDemoModeError)
    if (await router.push(changePasswordRoute)) {
      feedback.showMessage(texts.accountPasswordChangedSuccessfully, { type: 'successful' })
    }
  }
  return <LinkRow name={texts.accountChangePassword} onOpen={() => void open()} testId="account_change_password" />
}

/** The error to show for an invalid name. Undefined if the name is valid or unchanged. */
function problemOf(value: string, saved: string): string | undefined {
  if (value === saved) return undefined
  const reason = validateAll(['nonEmpty', 'name'], value.trimEnd())
  return reason && texts[reason === 'validatorNonEmpty' ? reason : 'validatorName']
}
