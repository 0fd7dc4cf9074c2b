import { GalleryVertical, List, ListTree, Rows2 } from 'lucide-react'
import * as z from 'zod/mini'
import type { CamerasViewMode } from '../../../models/display_options'
import { defineUserPreference } from '../../../storage/preference_store'
import type { IconComponent } from '../../../widgets/icons/icon'

export const collapsedCameraGroupIds = defineUserPreference('closed_groups', z.array(z.number()), [])

interface ViewMode {
  readonly mode: CamerasViewMode
  readonly icon: IconComponent
  readonly layout: 'list' | 'item'
  readonly isGrouped: boolean
}

export const cameraListViewModes: readonly [ViewMode, ...ViewMode[]] = [
  { mode: 'list', icon: List, layout: 'list', isGrouped: false },
  { mode: 'listByGroup', icon: ListTree, layout: 'list', isGrouped: true },
  { mode: 'item', icon: Rows2, layout: 'item', isGrouped: false },
  { mode: 'itemByGroup', icon: GalleryVertical, layout: 'item', isGrouped: true },
]

/** The number of large photos that fit on a phone's screen. Users with more devices see a compact list by default. */
export const maxDevicesForLargePhotos = 2

/** The view that the user has chosen. By default, large photos if there are only a few devices, else the list. */
export function getCameraListViewMode(chosen: CamerasViewMode | undefined, deviceCount: number): ViewMode {
  const selected = chosen ?? (deviceCount <= maxDevicesForLargePhotos ? 'item' : 'list')
  return cameraListViewModes.find(({ mode }) => mode === selected) ?? cameraListViewModes[0]
}
