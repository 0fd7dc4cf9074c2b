import { type FormEvent, useEffect, useState } from 'react'
import { flushSync } from 'react-dom'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { AppLogger } from '../../diagnostics/app_logger'
import { AuthUseCase } from '../../domain/session/auth_use_case'
import { NotificationPermissionPrompt } from '../../domain/session/notification_permission_prompt'
import { TokenStorageUseCase } from '../../domain/session/token_storage_use_case'
import { AppFailure } from '../../kernel/failure'
import { Feedback } from '../../kernel/feedback'
import { useDependency, useRouter } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import { CheckBox } from '../../widgets/fields/check_box'
import { PasswordField } from '../../widgets/fields/password_field'
import { PageFrame } from '../../widgets/frames/page_frame'
import { useBackNavigationAnalytics } from '../../widgets/frames/use_back_navigation_analytics'
import { Button } from '../../widgets/touch/button'
import { camerasRoute } from '../cameras/cameras_routes'
import { BiometricUnlockPanel } from './biometric_unlock_panel'
import { EmailField, isEmail } from './email_field'
import styles from './form_page.module.css'
import { launchTexts } from './launch_texts'
import { getLoginFailureCause, loginFailureMessagesAndEvents } from './login_failures'
import { PopUpHelpAction } from './pop_up_help_action'
import { accountCreationRoute, forgotPasswordRoute, type LoginPageRequest } from './sign_in_routes'
import { signInTexts as texts } from './sign_in_texts'
import { SignUpDraft } from './sign_up_draft'

/** Signs in with email and password, or with biometric unlocking if the user has turned it on. */
export default function LoginPage({ argument: request }: PageProps<LoginPageRequest | undefined>) {
  const auth = useDependency(AuthUseCase)
  const tokens = useDependency(TokenStorageUseCase)
  const notifications = useDependency(NotificationPermissionPrompt)
  const analytics = useDependency(AnalyticsUseCase)
  const feedback = useDependency(Feedback)
  const router = useRouter()
  const draft = useDependency(SignUpDraft)
  const [storedEmail, setStoredEmail] = useState('')
  const [typedEmail, setTypedEmail] = useState<string>()
  const email = typedEmail ?? storedEmail
  const [password, setPassword] = useState('')
  const [rememberMe, setRememberMe] = useState(true)
  /** Whether the server has refused email or password. Reset when the user changes them. */
  const [isRefused, setIsRefused] = useState(false)
  useBackNavigationAnalytics('Login_Welcome')
  const isComplete = isEmail(email) && password.trim() !== ''

  useEffect(() => {
    void tokens.read('email').then((stored = '') => {
      // If the phone was slow, the user may already be typing here. `flushSync` changes the field before they can start.
      if (!document.activeElement?.matches('input[type=email]')) flushSync(() => setStoredEmail(stored))
    })
  }, [tokens])

  const change = (set: (value: string) => void) => (value: string) => {
    setIsRefused(false)
    set(value)
  }
  const login = async (event: FormEvent) => {
    event.preventDefault()
    setIsRefused(false)
    void notifications.ask()
    try {
      await feedback.whileLoading(signal => auth.login(email, password, rememberMe, signal))
      analytics.track('Login_Success')
      router.navigate(camerasRoute, 'fromLoginPage')
    } catch (error) {
      if (AppFailure.from(error).kind === 'cancelled') return
      AppLogger.i(`Login failed: ${error}`)
      const reason = getLoginFailureCause(error)
      const [name, message] = loginFailureMessagesAndEvents[reason]
      analytics.track(name, { 'First Name': '', 'Last Name': '', 'Email Address': email })
      if (reason === 'invalidData') setIsRefused(true)
      else feedback.showMessage(message, { type: 'error' })
    }
  }

  const signUp = () => {
    analytics.track('Login_Sign Up')
    draft.prefillEmail(typedEmail ?? '')
    void router.push(accountCreationRoute, 'login')
  }

  return (
    <PageFrame title={launchTexts.launchLogin} actions={<PopUpHelpAction page="login" />}>
      <form className={styles.form} onSubmit={event => void login(event)} noValidate>
        <BiometricUnlockPanel opensAutomatically={request === 'requestBiometry'} />
        <EmailField value={email} onValue={change(setTypedEmail)} maxLength={254} enterKeyHint="next" />
        <PasswordField
          label={texts.loginPassword}
          autoComplete="current-password"
          value={password}
          onValue={change(setPassword)}
          error={isRefused ? texts.loginInvalidData : undefined}
          problem={undefined}
          wasSubmitted={false}
        />
        <div className={styles.row}>
          <CheckBox
            label={texts.loginRemember}
            isOn={rememberMe}
            onChange={isOn => {
              analytics.track('Remember me', { Action: isOn ? 'Enable' : 'Disable' })
              setRememberMe(isOn)
            }}
          />
          <Button
            onClick={() => {
              analytics.track('Forgot Password')
              void router.push(forgotPasswordRoute, email)
            }}
          >
            {texts.loginForgot}
          </Button>
        </div>
        <div className={styles.space} />
        <Button
          type="submit"
          look="filled"
          disabled={!isComplete}
          {...getTestIdAttributes('loginPageForm-login-button')}
        >
          {launchTexts.launchLogin}
        </Button>
        <Button onClick={signUp}>{texts.loginNoAcc}</Button>
      </form>
    </PageFrame>
  )
}
