import { type FormEvent, useRef, useState } from 'react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { AuthError } from '../../domain/session/auth_error'
import { AuthUseCase } from '../../domain/session/auth_use_case'
import { Feedback } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import text from '../../theme/text.module.css'
import { useFormErrorVisibility } from '../../widgets/fields/form_text_field'
import { PasswordField } from '../../widgets/fields/password_field'
import { PageFrame } from '../../widgets/frames/page_frame'
import { useBackNavigationAnalytics } from '../../widgets/frames/use_back_navigation_analytics'
import { Button } from '../../widgets/touch/button'
import { accountTexts as texts } from './account_texts'
import styles from './form.module.css'

/** Deletes the user's account after they have entered their password. */
export default function DeletingAccountPage() {
  const auth = useDependency(AuthUseCase)
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  const [password, setPassword] = useState('')
  /** Whether the server has refused the password. Reset when the user edits it. */
  const [isRefused, setIsRefused] = useState(false)
  const form = useRef<HTMLFormElement>(null)
  const { wasSubmitted, showMissing } = useFormErrorVisibility(form)
  useBackNavigationAnalytics('Account Delete_Back')
  const isComplete = password.trim() !== '' && !isRefused

  const remove = async (event: FormEvent) => {
    event.preventDefault()
    if (!isComplete) return showMissing()
    analytics.track('Account Delete_Confirm')
    const messages = { done: texts.deleteAccountDone, failed: texts.deleteAccountCanNotDeleteAccount }
    try {
      await feedback.whileLoading(auth.deleteAccount(password), undefined, messages)
      feedback.showMessage(messages.done, { type: 'successful' })
    } catch (error) {
      if (error instanceof AuthError && error.reason === 'invalidPassword') setIsRefused(true)
      else feedback.showFailure(error, messages.failed)
    }
  }
  return (
    <PageFrame title={texts.deleteAccountTitle}>
      <form ref={form} className={styles.form} onSubmit={event => void remove(event)} noValidate>
        <p className={`${styles.text} ${text.bodyLarge}`}>{texts.deleteAccountPageTitle}</p>
        <PasswordField
          label={texts.loginPassword}
          autoComplete="current-password"
          enterKeyHint="done"
          value={password}
          onValue={value => {
            setIsRefused(false)
            setPassword(value)
          }}
          error={isRefused ? texts.deleteAccountInvalidPassword : undefined}
          problem={password.trim() === '' ? texts.validatorNonEmpty : undefined}
          wasSubmitted={wasSubmitted}
        />
        <div className={styles.space} />
        <p className={`${styles.quiet} ${text.bodyMedium}`}>{texts.deleteAccountWarningMessage}</p>
        <Button type="submit" look="filled" tone="danger" aria-disabled={!isComplete}>
          {texts.actionConfirmAndDelete}
        </Button>
      </form>
    </PageFrame>
  )
}
