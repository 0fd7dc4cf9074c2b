import { Users } from 'lucide-react'
import { CloudProvider } from '../../cloud/cloud_provider'
import { commonTexts } from '../../kernel/common_texts'
import { Feedback } from '../../kernel/feedback'
import { Router } from '../../kernel/router'
import type { AccountMenuEntry } from '../../widgets/frames/account_menu_entry'
import { sharedAccessRoute } from './sharing_routes'
import { sharingTexts as texts } from './sharing_texts'

export const accountMenuEntries: readonly AccountMenuEntry[] = [
  {
    place: 'sharedAccess',
    name: texts.sharedAccessTitle,
    icon: Users,
    event: 'Shared Access',
    testId: 'account_shared_access',
    open: get => {
      if (get(CloudProvider).isDemoMode) get(Feedback).showMessage(commonTexts.notSupportedInDemoModeError)
      else void get(Router).push(sharedAccessRoute, { source: 'profile' })
    },
  },
]
