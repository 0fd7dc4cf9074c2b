import { useCallback, useEffect } from 'react'
import * as z from 'zod/mini'
import { useDependency, useRouter } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { hasValidLocation } from '../../models/location_coordinates'
import { defineUserPreference, PreferenceStore } from '../../storage/preference_store'
import { DeerMovementForecastBloc } from './forecast_bloc'
import { type CameraLocationSetupArgs, cameraLocationSetupRoute } from './forecast_routes'

const isWelcomed = defineUserPreference('forecast_welcomed', z.boolean(), false)
/** IDs of the cameras whose location the user has already been asked for. */
const askedCameraIds = defineUserPreference('forecast_asked_places', z.array(z.string()), [])

const needsLocation = (camera: AppCameraModel) => camera.activationState === 'active' && !hasValidLocation(camera)

type BeginsWith = CameraLocationSetupArgs['beginsWith']

/**
 * Returns a function that lets the user set the location of a camera, then shows its forecast. Without a camera, the
 * user chooses one.
 */
export function useOpenCameraLocationSetup(): (beginsWith: BeginsWith, camera?: AppCameraModel) => Promise<void> {
  const bloc = useDependency(DeerMovementForecastBloc)
  const router = useRouter()
  return useCallback(
    async (beginsWith, camera) => {
      const { offered = [] } = bloc.cameras.value
      // If the user starts with the list of cameras, offer all cameras without a location. Otherwise, offer only the
      // active cameras without a location.
      const unplaced = offered.filter(beginsWith === 'list' ? each => !hasValidLocation(each) : needsLocation)
      const placed = await router.push(cameraLocationSetupRoute, { cameras: camera ? [camera] : unplaced, beginsWith })
      if (placed) bloc.choose(placed)
    },
    [bloc, router],
  )
}

/**
 * Asks the user to set the location of their cameras at the first visit of the forecast. Later, asks once for each
 * further camera without a location.
 */
export function usePromptForCameraLocations(): void {
  const { offered } = useObservableValue(useDependency(DeerMovementForecastBloc).cameras)
  const preferences = useDependency(PreferenceStore)
  const openLocationSetup = useOpenCameraLocationSetup()
  useEffect(() => {
    if (!offered || offered.length === 0) return
    const asked = preferences.of(askedCameraIds).value
    const unplaced = offered.filter(needsLocation)
    const isFirstVisit = !preferences.of(isWelcomed).value
    // After the first visit, only ask again if a camera with a plan has no location and the user wasn't asked about
    // it yet. The question then includes all active cameras without a location.
    if (!isFirstVisit && !unplaced.some(({ id, subscription }) => subscription && !asked.includes(id))) return
    preferences.set(isWelcomed, true)
    preferences.set(askedCameraIds, [...new Set([...asked, ...unplaced.map(({ id }) => id)])])
    void openLocationSetup(isFirstVisit ? 'welcome' : 'reason')
  }, [offered, preferences, openLocationSetup])
}
