import { CircleQuestionMark } from 'lucide-react'
import { Router } from '../../kernel/router'
import type { AccountMenuEntry } from '../../widgets/frames/account_menu_entry'
import { supportRoute } from './help_routes'
import { helpTexts as texts } from './help_texts'

export const accountMenuEntries: readonly AccountMenuEntry[] = [
  {
    place: 'support',
    name: texts.supportMainTitle,
    icon: CircleQuestionMark,
    event: 'Profile_Support',
    testId: 'account_support',
    open: get => void get(Router).push(supportRoute),
  },
]
