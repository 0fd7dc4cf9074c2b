import { useEffect } from 'react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { AppLogger } from '../../diagnostics/app_logger'
import { SpecialModeUseCase } from '../../domain/session/demo_mode/special_mode_use_case'
import { commonTexts } from '../../kernel/common_texts'
import { AppFailure } from '../../kernel/failure'
import { Feedback } from '../../kernel/feedback'
import { useDependency, useRouter } from '../../kernel/page_context'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import { LaunchScreenController } from '../../platform/launch_screen_controller'
import text from '../../theme/text.module.css'
import { getPhoneTimeZone } from '../../utils/phone_time_zone'
import { Logo, WordMark } from '../../widgets/frames/logo'
import { Button } from '../../widgets/touch/button'
import { camerasRoute } from '../cameras/cameras_routes'
import styles from './launch_page.module.css'
import { launchTexts as texts } from './launch_texts'
import { accountCreationRoute, loginRoute } from './sign_in_routes'

/** The first page for users who aren't signed in. */
export default function LaunchPage() {
  const analytics = useDependency(AnalyticsUseCase)
  const specialMode = useDependency(SpecialModeUseCase)
  const feedback = useDependency(Feedback)
  const router = useRouter()

  useEffect(() => {
    LaunchScreenController.release()
    analytics.track('Welcome Screen')
    // Finding out the time zone is slow the first time. Do this now, so that the help and sign-up pages don't have to
    // wait for it.
    const timer = setTimeout(getPhoneTimeZone, 1000)
    return () => clearTimeout(timer)
  }, [analytics])

  const login = () => {
    analytics.track('Welcome_LogIn')
    void router.push(loginRoute)
  }
  const signUp = () => {
    analytics.track('Welcome_Sign Up')
    void router.push(accountCreationRoute, 'welcome')
  }
  const startDemo = async () => {
    try {
      await feedback.whileLoading(signal => specialMode.enterDemoMode(signal))
      analytics.track('Demo')
      router.navigate(camerasRoute)
    } catch (error) {
      if (AppFailure.from(error).kind === 'cancelled') return
      AppLogger.e('Failed to load the demo', error)
      feedback.showMessage(commonTexts.somethingWentWrongError, { type: 'error' })
    }
  }

  return (
    <main className={styles.page}>
      <div className={styles.above} />
      <div {...getTestIdAttributes('initialScreen_logo')}>
        <Logo size={120} />
      </div>
      <div {...getTestIdAttributes('deviceList_logo')}>
        <WordMark />
      </div>
      <p className={`${styles.hint} ${text.bodyLarge}`} data-testid="login-info">
        {texts.launchHint}
      </p>
      <div className={styles.below} />
      <footer className={styles.buttons}>
        <Button look="filled" onClick={login} data-testid="login-button">
          {texts.launchLogin}
        </Button>
        <Button look="outlined" onClick={signUp} data-testid="login-signUp">
          {texts.launchSignUp}
        </Button>
        <Button onClick={() => void startDemo()} data-testid="login-demo">
          {texts.launchDemo}
        </Button>
      </footer>
    </main>
  )
}
