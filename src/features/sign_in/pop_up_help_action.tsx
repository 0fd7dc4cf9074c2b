import { CircleQuestionMark } from 'lucide-react'
import { type ComponentType, useEffect, useState } from 'react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { commonTexts } from '../../kernel/common_texts'
import { Feedback } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import { IconButton } from '../../widgets/touch/button'
import type { HelpMenuProps } from './help_menu'
import { signInTexts as texts } from './sign_in_texts'

export const helpMenuAnalyticsEventNames = {
  login: 'LogIn Help',
  forgotPassword: 'Forgot Password - Help',
  resetPassword: 'Reset Password - Help',
  signup: 'Sign Up - Help',
} as const
export type SignInPageName = keyof typeof helpMenuAnalyticsEventNames

const loadMenu = () => import('./help_menu')

/** The button of the help menu. The menu is loaded separately, since it's larger than the form. */
export function PopUpHelpAction({ page }: { readonly page: SignInPageName }) {
  const analytics = useDependency(AnalyticsUseCase)
  const feedback = useDependency(Feedback)
  const [HelpMenu, setHelpMenu] = useState<ComponentType<HelpMenuProps>>()
  useEffect(() => {
    // If preloading fails, a tap loads the menu again.
    loadMenu().catch(() => {})
  }, [])
  const open = async () => {
    try {
      const menu = await feedback.whileLoading(loadMenu())
      setHelpMenu(() => menu.default)
      analytics.track(helpMenuAnalyticsEventNames[page])
    } catch (error) {
      feedback.showFailure(error, commonTexts.somethingWentWrongError)
    }
  }
  const button = (
    <IconButton
      icon={CircleQuestionMark}
      aria-label={texts.help}
      data-testid={page === 'signup' ? 'sign_up_help_button' : undefined}
      onClick={HelpMenu ? undefined : () => void open()}
    />
  )
  return HelpMenu ? <HelpMenu page={page} button={button} /> : button
}
