import { useCallback, useEffect } from 'react'
import * as z from 'zod/mini'
import { useInstance, useRouter } from '../../kernel/page_context'
import { useValue } from '../../kernel/state'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { hasValidLocation } from '../../models/location_coordinates'
import { Choices, userChoice } from '../../storage/choices'
import { ForecastBloc } from './forecast_bloc'
import { type PlacingArgument, placingRoute } from './forecast_routes'

const isWelcomed = userChoice('forecast_welcomed', z.boolean(), false)
/** The cameras that the user was asked about. Once is enough. */
const askedPlaces = userChoice('forecast_asked_places', z.array(z.string()), [])

const isWaiting = (camera: AppCameraModel) => camera.activationState === 'active' && !hasValidLocation(camera)

type BeginsWith = PlacingArgument['beginsWith']

/** Leads a camera to its place, or all that have none, and shows its forecast. */
export function usePlacing(): (beginsWith: BeginsWith, camera?: AppCameraModel) => Promise<void> {
  const bloc = useInstance(ForecastBloc)
  const router = useRouter()
  return useCallback(
    async (beginsWith, camera) => {
      const { offered = [] } = bloc.cameras.value
      // Who asks for the list may place any camera. Nobody else is troubled with one that isn't at work.
      const unplaced = offered.filter(beginsWith === 'list' ? each => !hasValidLocation(each) : isWaiting)
      const placed = await router.push(placingRoute, { cameras: camera ? [camera] : unplaced, beginsWith })
      if (placed) bloc.choose(placed)
    },
    [bloc, router],
  )
}

/** Opens by itself the first time, and once for each camera that has no place. */
export function useFirstQuestions(): void {
  const { offered } = useValue(useInstance(ForecastBloc).cameras)
  const choices = useInstance(Choices)
  const place = usePlacing()
  useEffect(() => {
    if (!offered || offered.length === 0) return
    const asked = choices.of(askedPlaces).value
    const waiting = offered.filter(isWaiting)
    const isNew = !choices.of(isWelcomed).value
    // One whose plan isn't known yet is no reason to ask, but it is shown with the others.
    if (!isNew && !waiting.some(({ id, subscription }) => subscription && !asked.includes(id))) return
    choices.set(isWelcomed, true)
    choices.set(askedPlaces, [...new Set([...asked, ...waiting.map(({ id }) => id)])])
    void place(isNew ? 'welcome' : 'reason')
  }, [offered, choices, place])
}
