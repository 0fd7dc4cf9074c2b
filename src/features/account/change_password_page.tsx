import { type FormEvent, useRef, useState } from 'react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { AppLogger } from '../../diagnostics/app_logger'
import { AuthUseCase } from '../../domain/session/auth_use_case'
import { ProfileUseCase } from '../../domain/session/profile_use_case'
import { AppFailure } from '../../kernel/failure'
import { Feedback } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import { useObservableValue } from '../../kernel/state'
import { validateAll } from '../../utils/text_field_validator'
import { focusNextFieldOnEnter, useFormErrorVisibility } from '../../widgets/fields/form_text_field'
import { PasswordField } from '../../widgets/fields/password_field'
import { PageFrame } from '../../widgets/frames/page_frame'
import { useBackNavigationAnalytics } from '../../widgets/frames/use_back_navigation_analytics'
import { Button } from '../../widgets/touch/button'
import { accountTexts as texts } from './account_texts'
import styles from './form.module.css'

/** Lets users change their password. They stay signed in afterwards. */
export default function ChangePasswordPage({ close }: PageProps<void, boolean>) {
  const auth = useDependency(AuthUseCase)
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  const email = useObservableValue(useDependency(ProfileUseCase).profile)?.email
  const [current, setCurrent] = useState('')
  const [newPassword, setNewPassword] = useState('')
  const [repeated, setRepeated] = useState('')
  /** Whether the server has refused the current password. Reset when the user edits it. */
  const [isRefused, setIsRefused] = useState(false)
  const form = useRef<HTMLFormElement>(null)
  const { wasSubmitted, showMissing } = useFormErrorVisibility(form)
  useBackNavigationAnalytics('Personal Info_Change Password_Back')

  const problems = problemsOf(current, newPassword, repeated)
  const isComplete = !isRefused && Object.values(problems).every(problem => problem === undefined)

  const change = async (event: FormEvent) => {
    event.preventDefault()
    if (!isComplete) return showMissing()
    analytics.track('Personal Info_Change Password_Confirm')
    const messages = {
      done: texts.accountPasswordChangedSuccessfully,
      failed: texts.changePasswordCanNotChangePassword,
    }
    // On success, close the page even if the user has stopped waiting for the response: the form still contains the old
    // password, which isn't valid anymore.
    const request = auth.changePassword(current, newPassword).then(() => close(true))
    try {
      await feedback.whileLoading(request, undefined, messages)
    } catch (error) {
      const { code, kind } = AppFailure.from(error)
      AppLogger.d(`Failed to change password with ${code ?? kind}`)
      if (code === 'InvalidCurrentPassword') setIsRefused(true)
      else feedback.showFailure(error, messages.failed)
    }
  }
  return (
    <PageFrame title={texts.accountChangePassword}>
      <form
        ref={form}
        className={styles.form}
        onSubmit={event => void change(event)}
        onKeyDown={focusNextFieldOnEnter}
        noValidate
      >
        {/* Tells password managers whose password it is. */}
        <input type="text" autoComplete="username" value={email ?? ''} readOnly hidden />
        <PasswordField
          label={texts.changePasswordCurrentPasswordPlaceholder}
          autoComplete="current-password"
          enterKeyHint="next"
          value={current}
          onValue={value => {
            setIsRefused(false)
            setCurrent(value)
          }}
          error={isRefused ? texts.changePasswordInvalidCurrentPassword : undefined}
          problem={problems.current}
          wasSubmitted={wasSubmitted}
        />
        <PasswordField
          label={texts.changePasswordNewPasswordPlaceholder}
          autoComplete="new-password"
          enterKeyHint="next"
          value={newPassword}
          onValue={setNewPassword}
          problem={problems.newPassword}
          help={texts.validatorPassword}
          wasSubmitted={wasSubmitted}
        />
        <PasswordField
          label={texts.changePasswordConfirmNewPasswordPlaceholder}
          autoComplete="new-password"
          enterKeyHint="done"
          value={repeated}
          onValue={setRepeated}
          problem={problems.repeated}
          wasSubmitted={wasSubmitted}
        />
        <div className={styles.space} />
        <Button type="submit" look="filled" aria-disabled={!isComplete}>
          {texts.actionChangePassword}
        </Button>
      </form>
    </PageFrame>
  )
}

function problemsOf(current: string, newPassword: string, repeated: string) {
  const isSame = newPassword !== '' && newPassword === current
  const weakness = validateAll(['nonEmpty', 'password'], newPassword)
  return {
    current: current.trim() === '' ? texts.validatorNonEmpty : undefined,
    newPassword: isSame
      ? texts.validatorPasswordMatched
      : weakness && texts[weakness === 'validatorNonEmpty' ? weakness : 'validatorPassword'],
    repeated: repeated === newPassword ? undefined : texts.validatorNotMatch,
  }
}
