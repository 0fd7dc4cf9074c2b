/*
 * Defines the account menu's entry for the user's camera groups, which opens their page.
 */
import { ListTree } from 'lucide-react'
import { Router } from '../../kernel/router'
import { defineTexts } from '../../kernel/texts'
import type { AccountMenuEntry } from '../../widgets/frames/account_menu_entry'
import { cameraGroupsRoute } from './groups_routes'

const texts = defineTexts({ myGroupsTitle: 'My groups' })

export const accountMenuEntries: readonly AccountMenuEntry[] = [
  {
    place: 'groups',
    name: texts.myGroupsTitle,
    icon: ListTree,
    event: 'Profile_My Group',
    testId: 'account_my_groups',
    // The router is looked up on tap, because this list is created when the module loads, outside
    // of any component.
    open: get => void get(Router).push(cameraGroupsRoute),
  },
]
