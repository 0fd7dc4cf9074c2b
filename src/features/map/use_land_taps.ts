import { useCallback } from 'react'
import { Feedback } from '../../kernel/feedback'
import { loadLater } from '../../kernel/load_later'
import { useInstance } from '../../kernel/page_context'
import { HuntingLandsStyleFactory, PublicLandsStyleFactory } from '../../map_sdk/factories/land_style_factory'
import { PrivateLandsStyleFactory } from '../../map_sdk/factories/private_lands_style_factory'
import type { MapController } from '../../map_sdk/map_controller'
import { CameraMapBloc } from './camera_map_bloc'
import { askLand, type LandSummary } from './land_summary'
import { mapTexts as texts } from './map_texts'

const soonMs = 700
const wait = (end: (nothing: undefined) => void) => void setTimeout(end, soonMs)

const LandSheet = loadLater(() => import('./land_sheet'))

/** On a map of the land, a tap tells whose it is and what is allowed there. */
export function useLandTaps(): (map: MapController) => void {
  const feedback = useInstance(Feedback)
  const bloc = useInstance(CameraMapBloc)
  return useCallback(
    map => {
      let taps = 0
      const show = async (title: string, ask: () => Promise<readonly LandSummary[]>) => {
        bloc.select(undefined)
        // What was said of the place before would stand over this one.
        feedback.forgetMessage()
        const tap = ++taps
        const first = ask()
        // One sentence is no reason for a sheet.
        const soon = await Promise.race([first.catch(() => undefined), new Promise<undefined>(wait)])
        if (tap !== taps) return
        if (soon?.length === 0) return feedback.showMessage(texts.mapNothingFoundAtThatLocation)
        let asked: typeof first | undefined = first
        const load = () => {
          const answer = asked ?? ask()
          asked = undefined
          return answer
        }
        await feedback.sheet(LandSheet, { title, load })
      }
      const hunting = map.getFeature(HuntingLandsStyleFactory)
      if (hunting) hunting.onLandTap = point => void show(texts.land.hunting, () => askLand.hunting(hunting, point))
      const publicLand = map.getFeature(PublicLandsStyleFactory)
      if (publicLand)
        publicLand.onLandTap = point => void show(texts.land.public, () => askLand.public(publicLand, point))
      const parcels = map.getFeature(PrivateLandsStyleFactory)
      if (parcels) {
        parcels.onLandTap = async point => {
          await show(texts.land.private, () => askLand.private(parcels, point))
          parcels.clearSelection()
        }
      }
    },
    [feedback, bloc],
  )
}
