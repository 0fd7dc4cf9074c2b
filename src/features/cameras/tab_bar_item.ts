import { LayoutGrid } from 'lucide-react'
import { Router } from '../../kernel/router'
import { defineTexts } from '../../kernel/texts'
import type { TabBarItem } from '../../widgets/frames/tab_bar_item'
import { camerasRoute } from './cameras_routes'

const texts = defineTexts({ cameras: 'Cameras' })

export const tabBarItem: TabBarItem = {
  place: 'cameras',
  path: camerasRoute.path,
  testId: 'home_tab',
  label: texts.cameras,
  icon: LayoutGrid,
  open: get => get(Router).navigate(camerasRoute),
}
