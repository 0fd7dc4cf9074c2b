import { Trash2 } from 'lucide-react'
import { Router } from '../../kernel/router'
import { defineTexts } from '../../kernel/texts'
import type { AccountMenuEntry } from '../../widgets/frames/account_menu_entry'
import { trashRoute } from './gallery_routes'

const texts = defineTexts({ galleryMenuDeletedMedia: 'Deleted photos' })

export const accountMenuEntries: readonly AccountMenuEntry[] = [
  {
    place: 'deletedMedia',
    name: texts.galleryMenuDeletedMedia,
    icon: Trash2,
    testId: 'account_deleted_media',
    isOffered: flags => flags.isOn('deletedMedia'),
    open: get => void get(Router).push(trashRoute, { from: 'account' }),
  },
]
