import { Trash2 } from 'lucide-react'
import { Router } from '../../kernel/router'
import { defineTexts } from '../../kernel/texts'
import type { AccountEntry } from '../../widgets/frames/account_entry'
import { trashRoute } from './gallery_routes'

const texts = defineTexts({ galleryMenuDeletedMedia: 'Deleted photos' })

export const accountEntries: readonly AccountEntry[] = [
  {
    place: 'deletedMedia',
    name: texts.galleryMenuDeletedMedia,
    icon: Trash2,
    testId: 'account_deleted_media',
    isOffered: flags => flags.isOn('deletedMedia'),
    open: get => void get(Router).push(trashRoute, { from: 'account' }),
  },
]
