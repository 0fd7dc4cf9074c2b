import { Fingerprint } from 'lucide-react'
import { useCallback, useEffect, useState } from 'react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { AuthUseCase } from '../../domain/session/auth_use_case'
import { BiometryUseCase } from '../../domain/session/biometry_use_case'
import { TokenStorageUseCase } from '../../domain/session/token_storage_use_case'
import { useDependency, useRouter } from '../../kernel/page_context'
import { LaunchScreenController } from '../../platform/launch_screen_controller'
import text from '../../theme/text.module.css'
import { Button } from '../../widgets/touch/button'
import { camerasRoute } from '../cameras/cameras_routes'
import styles from './biometric_unlock_panel.module.css'
import { signInTexts as texts } from './sign_in_texts'

/**
 * Biometric unlocking on the login page. Shown only if the session is locked. If it fails, users can still enter their
 * password.
 */
export function BiometricUnlockPanel({ opensAutomatically }: { readonly opensAutomatically: boolean }) {
  const biometry = useDependency(BiometryUseCase)
  const auth = useDependency(AuthUseCase)
  const tokens = useDependency(TokenStorageUseCase)
  const analytics = useDependency(AnalyticsUseCase)
  const router = useRouter()
  const [state, setState] = useState<'unknown' | 'open' | 'locked' | 'asking' | 'refused'>('unknown')

  const unlock = useCallback(async () => {
    setState('asking')
    if ((await biometry.unlock().catch(() => 'refused')) !== 'done') return setState('refused')
    // If the server has ended the session, only hide this panel: the app opens the launch page with a message.
    if (!(await auth.tryRestoreSession())) return setState('open')
    const email = (await tokens.read('email')) ?? ''
    analytics.track('Login_Token Restored', { 'First Name': '', 'Last Name': '', 'Email Address': email })
    router.navigate(camerasRoute)
  }, [biometry, auth, tokens, analytics, router])
  useEffect(() => {
    LaunchScreenController.release()
    void tokens.isLocked().then(isLocked => {
      setState(isLocked ? 'locked' : 'open')
      if (isLocked && opensAutomatically) void unlock()
    })
  }, [tokens, opensAutomatically, unlock])

  if (state === 'unknown' || state === 'open') return null
  return (
    <div className={styles.panel}>
      <p className={text.bodyLarge} role="status">
        {state === 'refused' ? texts.biometryRefused : texts.biometryAsked}
      </p>
      <Button
        look="outlined"
        icon={Fingerprint}
        isWorking={state === 'asking'}
        onClick={() => void unlock()}
        data-testid="login_unlock"
      >
        {texts.biometryLoginButton}
      </Button>
    </div>
  )
}
