import { LayoutGrid } from 'lucide-react'
import { Router } from '../../kernel/router'
import { defineTexts } from '../../kernel/texts'
import type { NavigationTab } from '../../widgets/frames/navigation_tab'
import { camerasRoute } from './cameras_routes'

const texts = defineTexts({ cameras: 'Cameras' })

export const navigationTab: NavigationTab = {
  place: 'cameras',
  path: camerasRoute.path,
  testId: 'home_tab',
  label: texts.cameras,
  icon: LayoutGrid,
  open: get => get(Router).navigate(camerasRoute),
}
