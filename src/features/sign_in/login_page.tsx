import { mdiEye, mdiEyeOff } from '@mdi/js'
import Button from '@mui/material/Button'
import Checkbox from '@mui/material/Checkbox'
import FormControlLabel from '@mui/material/FormControlLabel'
import IconButton from '@mui/material/IconButton'
import InputAdornment from '@mui/material/InputAdornment'
import { type FormEvent, useEffect, useState } from 'react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { AppLogger } from '../../diagnostics/app_logger'
import { Feedback } from '../../kernel/feedback'
import { marked } from '../../kernel/labels'
import { useInstance, useRouter } from '../../kernel/page_context'
import { AppBar } from '../../widgets/app_bar'
import { Icon } from '../../widgets/icon'
import { ValidatedField } from '../../widgets/validated_field'
import { camerasRoute } from '../cameras/cameras_routes'
import { AuthError } from './auth_error'
import { AuthUseCase } from './auth_use_case'
import { EmailField, isEmail } from './email_field'
import styles from './form_page.module.css'
import { PopUpHelpAction } from './pop_up_help_action'
import { forgotPasswordRoute } from './sign_in_routes'
import { signInTexts as texts } from './sign_in_texts'
import { TokenStorageUseCase } from './token_storage_use_case'

/** What went wrong: the event that tells of it, and what the user reads. */
const failures = {
  invalidData: ['Login_Failed_Invalid Data', texts.loginInvalidData],
  accountLocked: ['Login_Failed_Account Blocked', texts.loginLock],
  accountLockedByAdmin: ['Login_Failed_Account Blocked by Admin', texts.loginLockByAdmin],
  refused: ['Login_Failed', texts.loginFail],
  noAnswer: ['Login_Failed', texts.loginNoAnswer],
} as const

function whyFailed(error: unknown): keyof typeof failures {
  if (!(error instanceof AuthError)) return 'noAnswer'
  return error.reason in failures ? (error.reason as keyof typeof failures) : 'refused'
}

export default function LoginPage() {
  const auth = useInstance(AuthUseCase)
  const tokens = useInstance(TokenStorageUseCase)
  const analytics = useInstance(AnalyticsUseCase)
  const feedback = useInstance(Feedback)
  const router = useRouter()
  const [email, setEmail] = useState('')
  const [password, setPassword] = useState('')
  const [isPasswordShown, setIsPasswordShown] = useState(false)
  const [rememberMe, setRememberMe] = useState(true)
  const isComplete = isEmail(email) && password.trim() !== ''

  useEffect(() => {
    void tokens.read('email').then(stored => setEmail(typed => typed || (stored ?? '')))
  }, [tokens])

  const login = async (event: FormEvent) => {
    event.preventDefault()
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
    try {
      await feedback.whileLoading(auth.login(email, password, rememberMe))
      analytics.track('Login_Success')
      router.navigate(camerasRoute, 'fromLoginPage')
    } catch (error) {
      AppLogger.i(`Login failed: ${error}`)
      const [name, message] = failures[whyFailed(error)]
      analytics.track(name, { 'First Name': '', 'Last Name': '', 'Email Address': email })
      feedback.showMessage(message)
    }
  }

  return (
    <>
      <AppBar title={texts.launchLogin.toUpperCase()}>
        <PopUpHelpAction page="login" />
      </AppBar>
      <form className={styles.form} onSubmit={event => void login(event)} noValidate>
        <EmailField value={email} onValue={setEmail} maxLength={254} enterKeyHint="next" />
        <ValidatedField
          label={texts.loginPassword}
          type={isPasswordShown ? 'text' : 'password'}
          autoComplete="current-password"
          value={password}
          onValue={setPassword}
          rules={['nonEmpty']}
          reasons={texts}
          maxLength={50}
          slotProps={{
            input: {
              endAdornment: (
                <InputAdornment position="end">
                  <IconButton
                    edge="end"
                    aria-label={isPasswordShown ? texts.hidePassword : texts.showPassword}
                    onClick={() => setIsPasswordShown(!isPasswordShown)}
                  >
                    <Icon path={isPasswordShown ? mdiEye : mdiEyeOff} />
                  </IconButton>
                </InputAdornment>
              ),
            },
          }}
        />
        <div className={styles.row}>
          <FormControlLabel
            label={texts.loginRemember}
            control={
              <Checkbox
                checked={rememberMe}
                onChange={(_, isOn) => {
                  analytics.track('Remember me', { Action: isOn ? 'Enable' : 'Disable' })
                  setRememberMe(isOn)
                }}
              />
            }
          />
          <Button
            color="inherit"
            onClick={() => {
              analytics.track('Forgot Password')
              void router.push(forgotPasswordRoute)
            }}
          >
            {texts.loginForgot}
          </Button>
        </div>
        <div className={styles.space} />
        <Button type="submit" variant="contained" disabled={!isComplete} {...marked('loginPageForm-login-button')}>
          {texts.launchLogin}
        </Button>
      </form>
    </>
  )
}
