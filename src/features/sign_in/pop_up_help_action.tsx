import { mdiHelpCircleOutline } from '@mdi/js'
import IconButton from '@mui/material/IconButton'
import ListItemText from '@mui/material/ListItemText'
import Menu from '@mui/material/Menu'
import MenuItem from '@mui/material/MenuItem'
import { useCallback, useState } from 'react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { useBackHandler, useInstance } from '../../kernel/page_context'
import { Icon } from '../../widgets/icon'
import { ContactInfo } from './contact_info'
import { signInTexts as texts } from './sign_in_texts'

const events = {
  login: 'LogIn Help',
  forgotPassword: 'Forgot Password - Help',
  resetPassword: 'Reset Password - Help',
} as const

/** The ways to support, for someone who can't get into the app. */
export function PopUpHelpAction({ page }: { page: keyof typeof events }) {
  const analytics = useInstance(AnalyticsUseCase)
  const [button, setButton] = useState<Element>()
  const close = useCallback(() => setButton(undefined), [])
  useBackHandler(button !== undefined, close)
  const choose = (way: 'Call' | 'Email') => {
    analytics.track(`${events[page]}_${way}`)
    close()
  }
  return (
    <>
      <IconButton
        aria-label={texts.help}
        aria-haspopup="menu"
        onClick={event => {
          analytics.track(events[page])
          setButton(event.currentTarget)
        }}
      >
        <Icon path={mdiHelpCircleOutline} />
      </IconButton>
      <Menu open={button !== undefined} anchorEl={button ?? null} onClose={close}>
        <MenuItem component="a" href={ContactInfo.supportPhoneUri} onClick={() => choose('Call')}>
          <ListItemText primary={texts.supportPopUpCallUsAction} secondary={ContactInfo.phone} />
        </MenuItem>
        <MenuItem disabled>
          <ListItemText primary={texts.supportHoursTitle} secondary={texts.supportHoursMessage} />
        </MenuItem>
        <MenuItem component="a" href={ContactInfo.mainEmailUri} onClick={() => choose('Email')}>
          <ListItemText primary={texts.supportPopUpEmailUsAction} secondary={ContactInfo.email} />
        </MenuItem>
      </Menu>
    </>
  )
}
