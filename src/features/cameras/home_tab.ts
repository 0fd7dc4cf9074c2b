import { LayoutGrid } from 'lucide-react'
import { Router } from '../../kernel/router'
import { defineTexts } from '../../kernel/texts'
import type { HomeTab } from '../../widgets/frames/home_tab'
import { camerasRoute } from './cameras_routes'

const texts = defineTexts({ cameras: 'Cameras' })

export const homeTab: HomeTab = {
  place: 'cameras',
  path: camerasRoute.path,
  testId: 'home_tab',
  label: texts.cameras,
  icon: LayoutGrid,
  open: get => get(Router).navigate(camerasRoute),
}
