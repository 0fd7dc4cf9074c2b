import { useCallback } from 'react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { Feedback } from '../../kernel/feedback'
import { loadLater } from '../../kernel/load_later'
import { useInstance, useRouter } from '../../kernel/page_context'
import { HeatMapFactory } from '../../map_sdk/factories/heat_map_factory'
import type { MapController } from '../../map_sdk/map_controller'
import { forHeatMap } from '../../models/gallery/filter_kinds'
import { innerGalleryRoute } from '../gallery/gallery_routes'
import { HeatMapBloc } from './heat_map_bloc'

const HeatMapSheet = loadLater(() => import('./heat_map_sheet'))

/** A tapped point tells what its cameras have seen, and leads to their photos. */
export function useHeatMapTaps(): (map: MapController) => void {
  const feedback = useInstance(Feedback)
  const analytics = useInstance(AnalyticsUseCase)
  const bloc = useInstance(HeatMapBloc)
  const router = useRouter()
  return useCallback(
    map => {
      const heatMap = map.getFeature(HeatMapFactory)
      if (!heatMap) return
      heatMap.onHeatMapTap = async tapped => {
        const ids = new Set(tapped.map(({ id }) => id))
        const cameras = bloc.state.value.data?.filter(({ id }) => ids.has(id)) ?? []
        const [only] = cameras
        if (!only) return
        analytics.track(cameras.length > 1 ? 'Heat Map_Camera Group_Detail' : 'Heat Map_Camera Detail')
        heatMap.select(cameras.length === 1 ? only.id : undefined)
        const chosen = await feedback.sheet(HeatMapSheet, cameras)
        heatMap.select(undefined)
        if (!chosen) return
        void router.push(innerGalleryRoute, {
          camera: { id: chosen.id, name: chosen.name, isForeign: false },
          filter: forHeatMap(bloc.filters.appliedFilter.value.filter),
        })
      }
    },
    [feedback, analytics, bloc, router],
  )
}
