import { Feedback } from '../../kernel/feedback'
import { createLazyComponent } from '../../kernel/lazy_component'
import { useDependency } from '../../kernel/page_context'
import { HuntingLandsStyleFactory, PublicLandsStyleFactory } from '../../map_sdk/drawing/land_style_factory'
import { PrivateLandsStyleFactory } from '../../map_sdk/drawing/private_lands_style_factory'
import type { MapController } from '../../map_sdk/map_controller'
import type { LocationCoordinates } from '../../models/location_coordinates'
import { CameraMapBloc } from './camera_map_bloc'
import { type LandParcelDetails, landParcelDetailsLoaders } from './land_parcel_details'
import { mapTexts as texts } from './map_texts'
import { useMapExitDetector } from './use_map_exit_detector'

const sheetDelayMs = 700
const wait = (resolve: (value: undefined) => void) => void setTimeout(resolve, sheetDelayMs)

const LandSheet = createLazyComponent(() => import('./land_parcel_sheet'))

/**
 * Returns a function that makes a map show land information on a tap: who owns the land, or what is allowed there.
 */
export function useShowLandInfoOnTap(): (map: MapController) => void {
  const feedback = useDependency(Feedback)
  const bloc = useDependency(CameraMapBloc)
  const rememberPlace = useMapExitDetector()
  return map => {
    let taps = 0
    /** Shows the land at the tapped point. Resolves to false if the user has tapped somewhere else meanwhile. */
    const show = async (
      title: string,
      point: LocationCoordinates,
      loadLands: () => Promise<readonly LandParcelDetails[]>,
    ) => {
      bloc.select(undefined)
      // Removes the message about the previous place.
      feedback.clearMessage()
      const isStillHere = rememberPlace()
      const tap = ++taps
      const firstLoad = loadLands()
      // If an empty result arrives quickly, show a short message instead of a sheet.
      const quickResult = await Promise.race([firstLoad.catch(() => undefined), new Promise<undefined>(wait)])
      if (tap !== taps) return false
      if (!isStillHere()) return true
      if (quickResult?.length === 0) {
        feedback.showMessage(texts.mapNothingFoundAtThatLocation, { staticText: true })
        return true
      }
      let pendingLoad: typeof firstLoad | undefined = firstLoad
      const load = () => {
        const result = pendingLoad ?? loadLands()
        pendingLoad = undefined
        return result
      }
      await feedback.sheet(LandSheet, { title, point, load })
      return true
    }
    const hunting = map.getFeature(HuntingLandsStyleFactory)
    if (hunting)
      hunting.onLandTap = point =>
        void show(texts.land.hunting, point, () => landParcelDetailsLoaders.hunting(hunting, point))
    const publicLand = map.getFeature(PublicLandsStyleFactory)
    if (publicLand)
      publicLand.onLandTap = point =>
        void show(texts.land.public, point, () => landParcelDetailsLoaders.public(publicLand, point))
    const parcels = map.getFeature(PrivateLandsStyleFactory)
    if (parcels) {
      parcels.onLandTap = async point => {
        if (await show(texts.land.private, point, () => landParcelDetailsLoaders.private(parcels, point)))
          parcels.clearSelection()
      }
    }
  }
}
