import { CircleQuestionMark } from 'lucide-react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { ContactInfo } from '../../domain/session/contact_info'
import { useInstance } from '../../kernel/page_context'
import { Menu, MenuLink, MenuNote } from '../../widgets/frames/menu'
import { IconButton } from '../../widgets/touch/button'
import { signInTexts as texts } from './sign_in_texts'

const events = {
  login: 'LogIn Help',
  forgotPassword: 'Forgot Password - Help',
  resetPassword: 'Reset Password - Help',
  signup: 'Sign Up - Help',
} as const

/** The ways to support, for someone who can't get into the app. */
export function PopUpHelpAction({ page }: { page: keyof typeof events }) {
  const analytics = useInstance(AnalyticsUseCase)
  const choose = (way: 'Call' | 'Email') => analytics.track(`${events[page]}_${way}`)
  return (
    <Menu
      button={
        <IconButton
          icon={CircleQuestionMark}
          aria-label={texts.help}
          data-testid={page === 'signup' ? 'sign_up_help_button' : undefined}
        />
      }
      onOpen={() => analytics.track(events[page])}
    >
      <MenuLink
        href={ContactInfo.supportPhoneUri}
        label={texts.supportPopUpCallUsAction}
        second={ContactInfo.phone}
        onChoose={() => choose('Call')}
      />
      <MenuNote label={texts.supportHoursTitle} second={ContactInfo.hours} />
      <MenuLink
        href={ContactInfo.mainEmailUri}
        label={texts.supportPopUpEmailUsAction}
        second={ContactInfo.email}
        onChoose={() => choose('Email')}
      />
    </Menu>
  )
}
