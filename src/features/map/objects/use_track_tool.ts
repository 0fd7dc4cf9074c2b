import { useCallback } from 'react'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { useInstance } from '../../../kernel/page_context'
import type { MapToolModel } from '../../../models/map_objects/map_tool_model'
import { subtypeOfTool } from '../../../models/map_objects/map_tool_model'
import { MapObjectsUseCase } from './data/map_objects_use_case'
import { sizeOf } from './tool_sizes'
import { toolTexts as texts } from './tool_texts'

/**
 * Reports of lines and areas tell how much there is on the map, and what they are about: of what is only being drawn,
 * its size.
 */
export function useTrackTool(): (event: string, about?: MapToolModel | number) => void {
  const analytics = useInstance(AnalyticsUseCase)
  const { markers, tools } = useInstance(MapObjectsUseCase)
  return useCallback(
    (event, about = 0) => {
      const tool = typeof about === 'number' ? undefined : about
      const count = [markers, tools].reduce((sum, { list }) => sum + (list.records.value?.length ?? 0), 0)
      analytics.track(event, {
        'Number of markers': String(count),
        'Total Distance': (typeof about === 'number' ? about : sizeOf(about)).toFixed(2),
        'Line Type': tool ? texts.subtypes[subtypeOfTool(tool)] : '',
      })
    },
    [analytics, markers, tools],
  )
}
