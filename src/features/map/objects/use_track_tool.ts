import { useCallback } from 'react'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { useInstance } from '../../../kernel/page_context'
import type { MapToolModel } from '../../../models/map_objects/map_tool_model'
import { subtypeOfTool } from '../../../models/map_objects/map_tool_model'
import { Choices } from '../../../storage/choices'
import { measurementUnit } from '../../../storage/view_choices'
import { MapObjectsUseCase } from './data/map_objects_use_case'
import { type ToolSize, toolSizeForAnalytics, toolSizeOf } from './tool_sizes'
import { toolTexts as texts } from './tool_texts'

const noSize: ToolSize = { length: 0 }

/**
 * Returns a function that tracks analytics events about lines and areas. Each event contains the size of the given line
 * or area, and the number of all objects on the user's map.
 */
export function useTrackTool(): (event: string, about?: MapToolModel | ToolSize) => void {
  const analytics = useInstance(AnalyticsUseCase)
  const choices = useInstance(Choices)
  const { markers, tools } = useInstance(MapObjectsUseCase)
  return useCallback(
    (event, about = noSize) => {
      const tool = 'shape' in about ? about : undefined
      const size = 'shape' in about ? toolSizeOf(about) : about
      const count = [markers, tools].reduce((sum, { all }) => sum + (all.records.value?.length ?? 0), 0)
      analytics.track(event, {
        'Number of markers': String(count),
        'Total Distance': toolSizeForAnalytics(size, choices.of(measurementUnit).value).toFixed(2),
        'Line Type': tool ? texts.subtypes[subtypeOfTool(tool)] : '',
      })
    },
    [analytics, choices, markers, tools],
  )
}
