import { useRef, useState } from 'react'
import { type SignUpModelEu, signUp } from '../../cloud/api_calls/account'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { AppLogger } from '../../diagnostics/app_logger'
import { AuthUseCase } from '../../domain/session/auth_use_case'
import { BiometryUseCase } from '../../domain/session/biometry_use_case'
import { NotificationPermissionPrompt } from '../../domain/session/notification_permission_prompt'
import { AppFailure } from '../../kernel/failure'
import { Feedback } from '../../kernel/feedback'
import { useDependency, usePageLeaveGuard, useRouter } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import { measurementUnit } from '../../storage/display_preferences'
import { PreferenceStore } from '../../storage/preference_store'
import centered from '../../theme/centered_message.module.css'
import text from '../../theme/text.module.css'
import { PageFrame } from '../../widgets/frames/page_frame'
import { Button } from '../../widgets/touch/button'
import { camerasRoute } from '../cameras/cameras_routes'
import { BiometricUnlockOffer } from './biometric_unlock_offer'
import { getLoginFailureCause, loginFailureMessagesAndEvents } from './login_failures'
import { type AccountCreationFromScreen, loginRoute } from './sign_in_routes'
import { signInTexts as texts } from './sign_in_texts'
import { SignUpForm } from './sign_up_form'

type Step = 'creation' | 'biometry' | 'welcome'

/**
 * Sign-up in three steps: the form, the offer of biometric unlocking, and a welcome. The sign-in runs in
 * the background after the form.
 */
export default function AccountCreationPage({ argument: from }: PageProps<AccountCreationFromScreen>) {
  const cloud = useDependency(CloudProvider)
  const auth = useDependency(AuthUseCase)
  const biometry = useDependency(BiometryUseCase)
  const notifications = useDependency(NotificationPermissionPrompt)
  const preferences = useDependency(PreferenceStore)
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  const router = useRouter()
  const [step, setStep] = useState<Step>('creation')
  const [takenEmail, setTakenEmail] = useState<string>()
  const account = useRef<SignUpModelEu>(undefined)
  const signingIn = useRef<Promise<void>>(undefined)

  const track = (name: string) => {
    const { name: firstName = '', lastName = '', email = '' } = account.current ?? {}
    analytics.track(name, { 'First Name': firstName, 'Last Name': lastName, 'Email Address': email })
  }
  const signIn = () => {
    const { email = '', password = '' } = account.current ?? {}
    const attempt = auth.login(email, password, true)
    signingIn.current = attempt
    attempt.then(
      () => track('Sign Up Success'),
      error => {
        AppLogger.i(`Login failed: ${error}`)
        track('Sign Up Failed')
        signingIn.current = undefined
      },
    )
    return attempt
  }
  const create = async (newAccount: SignUpModelEu) => {
    account.current = newAccount
    const resultMessages = { done: texts.signUpDone, failed: texts.signUpCanNotCreateAccount }
    try {
      await feedback.whileLoading(cloud.send(signUp(newAccount)), undefined, resultMessages)
    } catch (error) {
      const { code, kind } = AppFailure.from(error)
      AppLogger.d(`Failed to sign up ${code ?? kind}`)
      if (code === 'UserAlreadyExists') setTakenEmail(newAccount.email)
      else feedback.showFailure(error, resultMessages.failed)
      return
    }
    preferences.set(measurementUnit, newAccount.regionCode === 'EU' ? 'metric' : 'imperial')
    void signIn()
    setStep((await biometry.refresh()).isOffered ? 'biometry' : 'welcome')
  }
  const goHome = async () => {
    void notifications.ask()
    try {
      await feedback.whileLoading(signingIn.current ?? signIn())
      router.navigate(camerasRoute, 'fromRegistrationPage')
    } catch (error) {
      if (AppFailure.from(error).kind === 'cancelled') return
      feedback.showMessage(loginFailureMessagesAndEvents[getLoginFailureCause(error)][1], { type: 'error' })
    } finally {
      track('Sign Up_confirm_next')
      track('Welcome Screen_Next')
    }
  }
  usePageLeaveGuard(() => {
    // Once the account exists, the back button opens the home page instead of the form.
    if (step !== 'creation') {
      void goHome()
      return false
    }
    analytics.track(from === 'welcome' ? 'Sign Up_Welcome' : 'Sign Up_LogIn')
    return true
  })

  if (step === 'biometry') {
    const choose = (choice: 'enabled' | 'skipped') => {
      track(choice === 'enabled' ? 'Sign Up_enable biometry' : 'Sign Up_biometry skip')
      setStep('welcome')
    }
    return (
      <BiometricUnlockOffer title={texts.actionSignUp} signIn={() => signingIn.current ?? signIn()} onDone={choose} />
    )
  }
  if (step === 'welcome') {
    return (
      <PageFrame
        title={texts.actionSignUp}
        hasBack={false}
        bottom={
          <Button look="filled" onClick={() => void goHome()}>
            {texts.actionNext}
          </Button>
        }
      >
        <div className={centered.message}>
          <h2 className={text.headlineSmall}>{texts.signUpWelcomeTitle}</h2>
          <p className={text.bodyMedium}>{texts.signUpWelcomeSubtitle}</p>
        </div>
      </PageFrame>
    )
  }
  const logIn = () => {
    analytics.track('Sign Up_I already have an account')
    router.replace(loginRoute)
  }
  return <SignUpForm takenEmail={takenEmail} onCreate={account => void create(account)} onLogin={logIn} />
}
