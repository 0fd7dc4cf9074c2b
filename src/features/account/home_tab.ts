import { CircleUserRound } from 'lucide-react'
import { useLowLiveView } from '../../domain/live_view/use_low_live_view'
import { Router } from '../../kernel/router'
import { defineTexts } from '../../kernel/texts'
import type { HomeTab } from '../../widgets/frames/home_tab'
import { accountRoute } from './account_routes'

const texts = defineTexts({ account: 'Account', fewLiveMinutes: 'few live minutes left' })

export const homeTab: HomeTab = {
  place: 'account',
  path: accountRoute.path,
  mark: 'profile_tab',
  label: texts.account,
  icon: CircleUserRound,
  event: 'Profile',
  open: get => get(Router).navigate(accountRoute),
  useDot: isOpen => {
    const isLow = useLowLiveView()
    return isLow && !isOpen ? texts.fewLiveMinutes : undefined
  },
}
