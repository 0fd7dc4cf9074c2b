import { type FormEvent, useState } from 'react'
import { resetPassword } from '../../cloud/api_calls/password_reset'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { AppLogger } from '../../diagnostics/app_logger'
import { ContactInfo } from '../../domain/session/contact_info'
import { appBuildTimeSettings } from '../../kernel/build_time_settings'
import { AppFailure } from '../../kernel/failure'
import { Feedback } from '../../kernel/feedback'
import { useDependency, usePageLeaveGuard, useRouter } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import text from '../../theme/text.module.css'
import { PageFrame } from '../../widgets/frames/page_frame'
import { Button } from '../../widgets/touch/button'
import { EmailField, isEmail } from './email_field'
import styles from './form_page.module.css'
import { PopUpHelpAction } from './pop_up_help_action'
import { signInTexts as texts } from './sign_in_texts'

export default function ForgotPasswordPage({ argument: initialEmail }: PageProps<string>) {
  const cloud = useDependency(CloudProvider)
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  const [email, setEmail] = useState(initialEmail)
  const [isSent, setIsSent] = useState(false)
  /** Whether the server has refused the email address. Reset when the user changes it. */
  const [isRefused, setIsRefused] = useState(false)

  usePageLeaveGuard(() => {
    analytics.track('Forgot Password_LogIn')
    return true
  })

  const send = async (event: FormEvent) => {
    event.preventDefault()
    setIsRefused(false)
    const resultMessages = { done: texts.forgotPasswordSentLate(email), failed: texts.forgotPasswordFail }
    const failure = await feedback
      .whileLoading(cloud.send(resetPassword(email)), undefined, resultMessages)
      .then(() => undefined, AppFailure.from)
    if (failure?.kind === 'cancelled') return
    analytics.track('Reset Password', { 'Email Address': email, Action: failure ? 'Failed' : 'Success' })
    // Don't reveal whether the address has an account: if it has none, the page looks the same as after a success.
    if (!failure || failure.code === 'UserNotFound') return setIsSent(true)
    AppLogger.d(`Failed reset password ${failure.code ?? failure.kind}`)
    if (failure.code === 'InvalidValue') setIsRefused(true)
    else feedback.showFailure(failure, texts.forgotPasswordFail)
  }

  return (
    <PageFrame
      title={texts.loginForgotTitle}
      hasBack={!isSent}
      actions={<PopUpHelpAction page={isSent ? 'forgotPassword' : 'resetPassword'} />}
    >
      {isSent ? (
        <SentMessage email={email} />
      ) : (
        <form className={styles.form} onSubmit={event => void send(event)} noValidate>
          <p className={`${styles.text} ${text.bodyLarge}`}>{texts.forgotPasswordEnterEmailMessage}</p>
          <EmailField
            value={email}
            onValue={typed => {
              setIsRefused(false)
              setEmail(typed)
            }}
            error={isRefused ? texts.forgotPasswordInvalidData : undefined}
            maxLength={254}
            enterKeyHint="send"
          />
          <div className={styles.space} />
          <Button type="submit" look="filled" disabled={!isEmail(email)}>
            {texts.actionResetPassword}
          </Button>
        </form>
      )}
    </PageFrame>
  )
}

function SentMessage({ email }: { email: string }) {
  const router = useRouter()
  const analytics = useDependency(AnalyticsUseCase)
  const { title, body, endPart1, endPart2 } = texts.forgotPasswordEmailHasSentMessage
  return (
    <div className={`${styles.form} ${text.bodyLarge}`}>
      <p className={styles.text}>
        {title(email)}
        <u>{appBuildTimeSettings.resetSenderEmail}</u>.
      </p>
      <p className={styles.text}>{body}</p>
      <p className={styles.text}>
        {endPart1}
        <a href={ContactInfo.mainEmailUri}>{ContactInfo.email}</a> {endPart2}{' '}
        <a href={ContactInfo.supportPhoneUri}>{ContactInfo.phone}</a>.
      </p>
      <div className={styles.space} />
      <Button
        look="filled"
        onClick={() => {
          analytics.track('Reset Password - Done')
          router.pop()
        }}
      >
        {texts.actionDone}
      </Button>
    </div>
  )
}
