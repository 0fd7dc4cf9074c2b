import { useCallback } from 'react'
import { Feedback } from '../../kernel/feedback'
import { loadLater } from '../../kernel/load_later'
import { useInstance } from '../../kernel/page_context'
import { HuntingLandsStyleFactory, PublicLandsStyleFactory } from '../../map_sdk/factories/land_style_factory'
import { PrivateLandsStyleFactory } from '../../map_sdk/factories/private_lands_style_factory'
import type { MapController } from '../../map_sdk/map_controller'
import type { LocationCoordinates } from '../../models/location_coordinates'
import { CameraMapBloc } from './camera_map_bloc'
import { askLand, type LandSummary } from './land_summary'
import { mapTexts as texts } from './map_texts'
import { useMapPlace } from './use_map_place'

const soonMs = 700
const wait = (end: (nothing: undefined) => void) => void setTimeout(end, soonMs)

const LandSheet = loadLater(() => import('./land_sheet'))

/** On a map of the land, a tap tells whose it is and what is allowed there. */
export function useLandTaps(): (map: MapController) => void {
  const feedback = useInstance(Feedback)
  const bloc = useInstance(CameraMapBloc)
  const rememberPlace = useMapPlace()
  return useCallback(
    map => {
      let taps = 0
      /** Resolves to false if the user has tapped somewhere else meanwhile. */
      const show = async (title: string, point: LocationCoordinates, ask: () => Promise<readonly LandSummary[]>) => {
        bloc.select(undefined)
        // What was said of the place before would stand over this one.
        feedback.forgetMessage()
        const isStillHere = rememberPlace()
        const tap = ++taps
        const first = ask()
        // One sentence is no reason for a sheet.
        const soon = await Promise.race([first.catch(() => undefined), new Promise<undefined>(wait)])
        if (tap !== taps) return false
        if (!isStillHere()) return true
        if (soon?.length === 0) {
          feedback.showMessage(texts.mapNothingFoundAtThatLocation, { staticText: true })
          return true
        }
        let asked: typeof first | undefined = first
        const load = () => {
          const answer = asked ?? ask()
          asked = undefined
          return answer
        }
        await feedback.sheet(LandSheet, { title, point, load })
        return true
      }
      const hunting = map.getFeature(HuntingLandsStyleFactory)
      if (hunting)
        hunting.onLandTap = point => void show(texts.land.hunting, point, () => askLand.hunting(hunting, point))
      const publicLand = map.getFeature(PublicLandsStyleFactory)
      if (publicLand)
        publicLand.onLandTap = point => void show(texts.land.public, point, () => askLand.public(publicLand, point))
      const parcels = map.getFeature(PrivateLandsStyleFactory)
      if (parcels) {
        parcels.onLandTap = async point => {
          if (await show(texts.land.private, point, () => askLand.private(parcels, point))) parcels.clearSelection()
        }
      }
    },
    [feedback, bloc, rememberPlace],
  )
}
