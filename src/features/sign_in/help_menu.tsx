import type { ReactElement } from 'react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { ContactInfo } from '../../domain/session/contact_info'
import { useDependency } from '../../kernel/page_context'
import { Menu, MenuExternalLink, MenuInfoRow } from '../../widgets/frames/menu'
import { helpMenuAnalyticsEventNames, type SignInPageName } from './pop_up_help_action'
import { signInTexts as texts } from './sign_in_texts'

export interface HelpMenuProps {
  readonly page: SignInPageName
  readonly button: ReactElement
}

/**
 * Menu with ways to contact support, for users who can't sign in. It's rendered only when the user taps its button, so
 * it's open from the start.
 */
export default function HelpMenu({ page, button }: HelpMenuProps) {
  const analytics = useDependency(AnalyticsUseCase)
  const trackContact = (channel: 'Call' | 'Email') => analytics.track(`${helpMenuAnalyticsEventNames[page]}_${channel}`)
  return (
    <Menu button={button} isInitiallyOpen onOpen={() => analytics.track(helpMenuAnalyticsEventNames[page])}>
      <MenuExternalLink
        href={ContactInfo.supportPhoneUri}
        label={texts.supportPopUpCallUsAction}
        second={ContactInfo.phone}
        onChoose={() => trackContact('Call')}
      />
      <MenuInfoRow label={texts.supportHoursTitle} second={ContactInfo.hours} />
      <MenuExternalLink
        href={ContactInfo.mainEmailUri}
        label={texts.supportPopUpEmailUsAction}
        second={ContactInfo.email}
        onChoose={() => trackContact('Email')}
      />
    </Menu>
  )
}
