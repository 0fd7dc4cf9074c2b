import { CreditCard, History } from 'lucide-react'
import { Router } from '../../kernel/router'
import type { AccountMenuEntry } from '../../widgets/frames/account_menu_entry'
import { billingHistoryRoute, savedPaymentCardRoute } from './billing_routes'
import { billingTexts as texts } from './billing_texts'

export const accountMenuEntries: readonly AccountMenuEntry[] = [
  {
    place: 'billingInfo',
    name: texts.billingInfoTitle,
    icon: CreditCard,
    event: 'Billing Info',
    testId: 'account_billing_info',
    open: get => void get(Router).push(savedPaymentCardRoute),
  },
  {
    place: 'billingHistory',
    name: texts.billingHistoryTitle,
    icon: History,
    event: 'Billing History',
    testId: 'account_billing_history',
    open: get => void get(Router).push(billingHistoryRoute),
  },
]
