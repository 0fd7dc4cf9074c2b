import type { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import type { AppCameraModel } from '../../models/camera/app_camera_model'

// Analytics events of the flow that sets the location of a camera for its forecast.

const started = 'Vovariri_Get Started'
const placing = `${started}_Set Camera Location`
const aligning = `${placing}_Select Camera_Align Camera`

export const cameraLocationAnalyticsEventNames = {
  started,
  placing,
  picked: `${placing}_Camera Selection_Select Camera`,
  map: `${placing}_Map View`,
  mapLeft: `${placing}_Map View_back`,
  measured: `${aligning}_Set Location`,
  notAligned: `${aligning}_Match Camera Outline Failed`,
  confirmed: `${aligning}_Set Location_Map_Confirm Location`,
  notConfirmed: `${aligning}_Set Location_Map_Back`,
} as const

/** Events for leaving a step: `…_Back` for one step back, `…_Cancel` for closing the whole flow. */
const leftSteps = {
  welcome: 'Vovariri_Welcome Screen',
  reason: `${started}_Set Location`,
  list: `${placing}_Camera Selection`,
  front: aligning,
  back: undefined,
} as const

type SetLocationStep = keyof typeof leftSteps
type TrackSetLocation = (event: string, camera?: AppCameraModel) => void

export const createCameraLocationAnalyticsTracker =
  (analytics: Pick<AnalyticsUseCase, 'track'>): TrackSetLocation =>
  (event, camera) =>
    analytics.track(event, camera ? { 'Camera Model': camera.modelName ?? '' } : {})

export function trackCameraLocationSetupExit(
  track: TrackSetLocation,
  step: SetLocationStep,
  by: 'Back' | 'Cancel',
  camera?: AppCameraModel,
) {
  const left = leftSteps[step]
  if (left) track(`${left}_${by}`, camera)
}
