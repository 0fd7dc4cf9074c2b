import { GalleryVertical, List, ListTree, Rows2 } from 'lucide-react'
import * as z from 'zod/mini'
import type { CamerasViewMode } from '../../../models/view_choices'
import { userChoice } from '../../../storage/choices'
import type { IconShape } from '../../../widgets/icons/icon'

/** The groups that the user has folded up. All are open at first. */
export const closedGroups = userChoice('closed_groups', z.array(z.number()), [])

interface ViewMode {
  readonly mode: CamerasViewMode
  readonly icon: IconShape
  readonly layout: 'list' | 'item'
  readonly isGrouped: boolean
}

export const viewModes: readonly [ViewMode, ...ViewMode[]] = [
  { mode: 'list', icon: List, layout: 'list', isGrouped: false },
  { mode: 'listByGroup', icon: ListTree, layout: 'list', isGrouped: true },
  { mode: 'item', icon: Rows2, layout: 'item', isGrouped: false },
  { mode: 'itemByGroup', icon: GalleryVertical, layout: 'item', isGrouped: true },
]

export const viewModeOf = (wanted: CamerasViewMode): ViewMode =>
  viewModes.find(({ mode }) => mode === wanted) ?? viewModes[0]
