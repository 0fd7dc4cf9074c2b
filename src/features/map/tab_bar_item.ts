import { Map as MapIcon } from 'lucide-react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { Router } from '../../kernel/router'
import { defineTexts } from '../../kernel/texts'
import type { TabBarItem } from '../../widgets/frames/tab_bar_item'
import { mapRoute } from './map_routes'

const texts = defineTexts({ map: 'Map' })

export const tabBarItem: TabBarItem = {
  place: 'map',
  path: mapRoute.path,
  testId: 'camera_map_tab',
  label: texts.map,
  icon: MapIcon,
  event: 'Map View',
  open(get) {
    void get(AnalyticsUseCase).trackForPush('event_map')
    get(Router).navigate(mapRoute)
  },
}
