import { BehaviorSubject } from 'rxjs'
import { AppLogger } from '../../../diagnostics/app_logger'
import { DeviceChangeQueue } from '../../../domain/devices/settings/device_change_queue'
import { DeviceDetailsChangeQueue } from '../../../domain/devices/settings/device_details_change_queue'
import { LocalCamerasUseCase } from '../../../domain/devices/stored_on_phone/local_cameras_use_case'
import { canSaveLocation, LocationUseCase } from '../../../domain/location/location_use_case'
import { DevicePlansStore } from '../../../domain/plans/device_plans'
import { PurchaseProcessor } from '../../../domain/plans/purchases'
import { Feedback } from '../../../kernel/feedback'
import { Router } from '../../../kernel/router'
import type { DependencyGetter } from '../../../kernel/scope'
import type { ObservableValue } from '../../../kernel/state'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { CameraPlanModel } from '../../../models/camera/camera_plan_model'
import { deviceTypeOf } from '../../../models/camera/device_kind'
import type { Model } from '../../../models/camera/product_model_and_device_type'
import { hasValidLocation, moveAwayFromDefaultLocation } from '../../../models/location_coordinates'
import { ConfirmationDialog } from '../../../widgets/frames/confirmation_dialog'
import { deviceLocationEditorRoute } from '../../map/map_routes'
import { DeviceOnboardingRouter } from '../device_onboarding_router'
import { DeviceOnboardingAnalyticsUseCase } from '../onboarding_analytics'
import { type DeviceSetupPageArgs, deviceSetupPlanSelectionRoute } from '../onboarding_routes'
import { onboardingTexts } from '../onboarding_texts'

const texts = onboardingTexts.setup

type SetupStep = 'plan' | 'place'

/** `ordered`: the payment for the plan isn't confirmed yet. */
type PlanStepState = 'done' | 'ordered' | 'paused' | 'missing'

/**
 * Returns whether the device has a plan. After a payment, the device and its plan are reloaded with two requests, and one
 * of them may fail. So `done` only needs one of the two.
 */
export function getPlanStepState(
  { hasSubscription }: Pick<AppCameraModel, 'hasSubscription'>,
  plan: Pick<CameraPlanModel, 'cameraPlan'> | undefined,
  isOrdered: boolean,
): PlanStepState {
  const isPaused = plan?.cameraPlan?.status === 'reactivation'
  if (hasSubscription || (plan && !isPaused)) return 'done'
  if (isOrdered) return 'ordered'
  return isPaused ? 'paused' : 'missing'
}

/** For these models, users can finish the setup without a location and aren't asked about it. */
const modelsWithoutReminder = new Set<Model>([
  ...([306, 402, 408, 409, 414, 423, 500, 502, 503, 508, 509, 510, 535, 560] as const),
  ...([561, 600, 603, 608, 609, 610, 616, 660, 661, 700, 703, 705, 708] as const),
])

const dependenciesOf = (get: DependencyGetter) => ({
  devices: get(LocalCamerasUseCase),
  onboarding: get(DeviceOnboardingRouter),
  analytics: get(DeviceOnboardingAnalyticsUseCase),
  plans: get(DevicePlansStore),
  purchases: get(PurchaseProcessor),
  location: get(LocationUseCase),
  detailsChanges: get(DeviceDetailsChangeQueue),
  waitingChanges: get(DeviceChangeQueue),
  feedback: get(Feedback),
  router: get(Router),
})

/** Opens the missing steps of the setup one after the other, until the user cancels one. */
export class DeviceSetupBloc {
  static readonly make = (args: DeviceSetupPageArgs) => (get: DependencyGetter) =>
    new DeviceSetupBloc(dependenciesOf(get), args)

  readonly #isLocating = new BehaviorSubject(false)
  #hasBegun = false
  #isClosed = false

  constructor(
    private readonly services: ReturnType<typeof dependenciesOf>,
    private readonly args: DeviceSetupPageArgs,
  ) {}

  /** Whether the phone is determining its location. */
  get isLocating(): ObservableValue<boolean> {
    return this.#isLocating
  }

  /** Opens the unfinished steps of the setup, such as choosing a plan. Only the first call has an effect. */
  async begin(): Promise<void> {
    if (this.#hasBegun || !this.args.opensMissingSteps) return
    this.#hasBegun = true
    const camera = this.#camera
    if (!camera) return
    const steps: readonly SetupStep[] = this.services.onboarding.usesNewFlow(camera) ? ['plan'] : ['place', 'plan']
    const missing = steps.filter(step => !(step === 'plan' ? camera.hasSubscription : hasValidLocation(camera)))
    for (const step of missing) if (this.#isClosed || !(await this.openStep(step))) return
  }

  async openStep(step: SetupStep): Promise<boolean> {
    const { cameraId } = this.args
    const { router, analytics } = this.services
    if (step === 'plan') return (await router.push(deviceSetupPlanSelectionRoute, { cameraId })) === 'done'
    const camera = this.#camera
    if (!camera) return false
    this.#isLocating.next(false)
    analytics.track('placing')
    analytics.track('location')
    await router.push(deviceLocationEditorRoute, {
      cameraId,
      deviceModel: camera.model,
      mode: 'onBoard',
      currentPosition: hasValidLocation(camera) ? { lat: camera.lat ?? 0, lon: camera.lon ?? 0 } : undefined,
      rotateAngle: camera.rotateAngle || undefined,
      imei: camera.imei,
      onStep: (step, more) => analytics.track(step, more),
    })
    // The location may have been saved even if the user has canceled a later step.
    return this.#camera !== undefined && hasValidLocation(this.#camera)
  }

  /** If something is missing, asks whether to finish anyway. Resolves to whether the setup may be finished. */
  async confirmFinish(needed: readonly SetupStep[]): Promise<boolean> {
    const camera = this.#camera
    if (!camera) return true
    const { plan } = this.services.plans.of(camera.id).data ?? {}
    const planState = getPlanStepState(camera, plan, this.services.purchases.isPlanOrdered(camera.id))
    const lacksPlan = needed.includes('plan') && camera.isPlanKnown && planState === 'missing'
    const lacksPlace = needed.includes('place') && !hasValidLocation(camera) && !modelsWithoutReminder.has(camera.model)
    if (!lacksPlan && !lacksPlace) return true
    const { analytics } = this.services
    const confirm = (title: string, message: string, decline: string) =>
      this.services.feedback.dialog(ConfirmationDialog, { title, message, action: texts.finishAnyway, decline })
    if (lacksPlan) {
      const later = lacksPlace ? texts.chooseAndPlaceLater : texts.chooseLater
      const message = `${texts.planMissing[deviceTypeOf(camera.model)]} ${later}`
      const isSure = await confirm(texts.withoutPlan, message, texts.choosePlan)
      if (isSure === false) void this.openStep('plan')
      return isSure === true
    }
    analytics.track('placeAsked')
    const isSure = await confirm(
      texts.withoutPlace,
      texts.withoutPlaceMessage[deviceTypeOf(camera.model)],
      texts.placeOnMap,
    )
    if (isSure !== undefined) analytics.track(isSure ? 'placeDeclined' : 'placeWanted')
    if (isSure === false) void this.openStep('place')
    return isSure === true
  }

  /**
   * Sets the device's location to that of the phone. This is quicker than using the map, and works if the map can't be
   * loaded. Does nothing if the user opens the map instead before the phone knows its location.
   */
  async setToPhoneLocation(): Promise<void> {
    const { feedback, location, waitingChanges } = this.services
    feedback.clearMessage()
    const isStillHere = feedback.rememberPlace()
    this.#isLocating.next(true)
    try {
      const first = await location.getCurrentLocation()
      const coordinates = first && (await location.waitForExactLocation(first))
      const camera = this.#camera
      if (!camera || hasValidLocation(camera) || !this.#isLocating.value) return
      if (!coordinates || !canSaveLocation(coordinates)) {
        const isDenied = location.status.value === 'permissionDenied'
        const text = isDenied ? texts.positionDenied : texts.noPosition
        if (isStillHere()) feedback.showMessage(text, { type: 'error', staticText: true })
        return
      }
      // There is often no connection near the device. In that case, the phone stores the change and sends it later.
      const change = { coordinates: moveAwayFromDefaultLocation({ lat: coordinates.lat, lon: coordinates.lon }) }
      const { isWaiting } = await this.services.detailsChanges.save(camera, change)
      const waitingMessage = waitingChanges.isStored.value ? texts.placedLater : texts.placedLaterKeepOpen
      if (isWaiting) feedback.showMessage(waitingMessage, { force: true })
      else feedback.showMessage(texts.placed(camera.name), { type: 'successful' })
    } catch (error) {
      AppLogger.d(`Failed to set the device's location: ${error}`)
      feedback.showFailure(error, texts.notPlaced)
    } finally {
      if (!this.#isClosed) this.#isLocating.next(false)
    }
  }

  dispose(): void {
    this.#isClosed = true
  }

  get #camera(): AppCameraModel | undefined {
    return this.services.devices.cameras.find(this.args.cameraId)
  }
}
