import { Receipt } from 'lucide-react'
import { useIsLiveViewTimeLow } from '../../domain/live_view/use_is_live_view_time_low'
import { Router } from '../../kernel/router'
import { defineTexts } from '../../kernel/texts'
import type { AccountMenuEntry } from '../../widgets/frames/account_menu_entry'
import { plansRoute } from './plans_routes'

const texts = defineTexts({ accountPlans: 'Plans', fewLiveMinutes: 'Low on live minutes' })

export const accountMenuEntries: readonly AccountMenuEntry[] = [
  {
    place: 'plans',
    name: texts.accountPlans,
    icon: Receipt,
    event: 'Profile_Plan',
    testId: 'account_plans',
    useNote: () => (useIsLiveViewTimeLow() ? texts.fewLiveMinutes : undefined),
    open: get => void get(Router).push(plansRoute),
  },
]
