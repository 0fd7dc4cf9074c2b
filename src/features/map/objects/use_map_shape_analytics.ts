import { useCallback } from 'react'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { useDependency } from '../../../kernel/page_context'
import type { MapShape } from '../../../models/map_objects/map_shape'
import { getMapShapeSubtype } from '../../../models/map_objects/map_shape'
import { measurementUnit } from '../../../storage/display_preferences'
import { PreferenceStore } from '../../../storage/preference_store'
import { MapObjectsUseCase } from './data/map_objects_use_case'
import { getMapShapeSize, getMapShapeSizeForAnalytics, type MapShapeSize } from './map_shape_sizes'
import { mapShapeTexts as texts } from './map_shape_texts'

const noSize: MapShapeSize = { length: 0 }

/**
 * Returns a function that tracks analytics events about lines and areas. Each event contains the size of the given line
 * or area, and the number of all objects on the user's map. The property with this number has another name in the
 * events of discarded changes.
 */
export function useMapShapeAnalytics(): (event: string, about?: MapShape | MapShapeSize) => void {
  const analytics = useDependency(AnalyticsUseCase)
  const preferences = useDependency(PreferenceStore)
  const { markers, tools } = useDependency(MapObjectsUseCase)
  return useCallback(
    (event, about = noSize) => {
      const tool = 'shape' in about ? about : undefined
      const size = 'shape' in about ? getMapShapeSize(about) : about
      const count = [markers, tools].reduce((sum, { all }) => sum + (all.records.value?.length ?? 0), 0)
      analytics.track(event, {
        [event.endsWith('_cancel_yes') ? 'Number of Markers' : 'Number of markers']: String(count),
        'Total Distance': getMapShapeSizeForAnalytics(size, preferences.of(measurementUnit).value).toFixed(2),
        'Line Type': tool ? texts.subtypes[getMapShapeSubtype(tool)] : '',
      })
    },
    [analytics, preferences, markers, tools],
  )
}
