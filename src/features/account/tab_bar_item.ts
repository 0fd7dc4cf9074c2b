import { CircleUserRound } from 'lucide-react'
import { useIsLiveViewTimeLow } from '../../domain/live_view/use_is_live_view_time_low'
import { Router } from '../../kernel/router'
import { defineTexts } from '../../kernel/texts'
import type { TabBarItem } from '../../widgets/frames/tab_bar_item'
import { accountRoute } from './account_routes'

const texts = defineTexts({ account: 'Account', fewLiveMinutes: 'few live minutes left' })

export const tabBarItem: TabBarItem = {
  place: 'account',
  path: accountRoute.path,
  testId: 'profile_tab',
  label: texts.account,
  icon: CircleUserRound,
  event: 'Profile',
  open: get => get(Router).navigate(accountRoute),
  useDot: isOpen => {
    const isLow = useIsLiveViewTimeLow()
    return isLow && !isOpen ? texts.fewLiveMinutes : undefined
  },
}
