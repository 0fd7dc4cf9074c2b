import { mdiFormatListBulletedSquare, mdiFormatListGroup, mdiViewAgendaOutline, mdiViewDayOutline } from '@mdi/js'
import type { CamerasViewMode } from '../../storage/view_storage_use_case'

export interface ViewMode {
  readonly mode: CamerasViewMode
  readonly icon: string
  readonly layout: 'list' | 'item'
  readonly isGrouped: boolean
}

export const viewModes: readonly [ViewMode, ...ViewMode[]] = [
  { mode: 'list', icon: mdiFormatListBulletedSquare, layout: 'list', isGrouped: false },
  { mode: 'listByGroup', icon: mdiFormatListGroup, layout: 'list', isGrouped: true },
  { mode: 'item', icon: mdiViewAgendaOutline, layout: 'item', isGrouped: false },
  { mode: 'itemByGroup', icon: mdiViewDayOutline, layout: 'item', isGrouped: true },
]

export const viewModeOf = (wanted: CamerasViewMode): ViewMode =>
  viewModes.find(({ mode }) => mode === wanted) ?? viewModes[0]
