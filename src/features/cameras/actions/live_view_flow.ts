/*
 * Takes a tap on live view from the first checks to the messages after the stream. `start` works
 * out the button state, refreshes the camera where that state may be outdated, and passes both to
 * `#start`, which opens the page or shows the matching dialog. When the page closes,
 * `#handleResult` turns its result into a message, a warning or an offer. Two fields carry state
 * between calls: a flag against double taps and the end of the last live view, for the cooldown.
 * Dialogs are awaited one after another, so their order in the code is the order the user sees.
 */
import { getCameraStates } from '../../../cloud/api_calls/devices'
import { CloudProvider } from '../../../cloud/cloud_provider'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { AppLogger } from '../../../diagnostics/app_logger'
import { CamerasBloc } from '../../../domain/devices/cameras_bloc'
import { BreadCrumbProvider } from '../../../domain/devices/status_events/bread_crumb_provider'
import { getStorageErasureQuestion } from '../../../domain/devices/storage_erasure_texts'
import { LiveViewAnalyticsUseCase } from '../../../domain/live_view/live_view_analytics'
import { isFirmwareTooOldForLongerSessions } from '../../../domain/live_view/live_view_duration'
import { type BeforeOrAfterLiveView, LiveViewLowMinutesUseCase } from '../../../domain/live_view/live_view_minutes'
import { LiveViewUseCase } from '../../../domain/live_view/live_view_use_case'
import { getMillisecondsSince } from '../../../kernel/clock'
import { commonTexts } from '../../../kernel/common_texts'
import { Feedback } from '../../../kernel/feedback'
import { Router } from '../../../kernel/router'
import { type DependencyGetter, provideWhileSignedIn } from '../../../kernel/scope'
import {
  type AppCameraModel,
  getCameraFieldsFromDeviceState,
  hasReportedStatus,
} from '../../../models/camera/app_camera_model'
import { hasEnoughBatteryForFirmwareUpdate } from '../../../models/camera/battery'
import { getLiveViewSecondsLeftInPlan, isLiveViewEnding } from '../../../models/camera/camera_subscription'
import { isLowBatteryError } from '../../../models/camera/current_camera_activity'
import { hasPermission } from '../../../models/camera/device_access_rights'
import { supportsLiveView } from '../../../models/camera/device_kind'
import {
  hasLiveViewFirmware,
  type LiveViewButtonState,
  type LowMinutesPopupType,
  liveViewButtonState,
  onDemandLiveViewButtonState,
} from '../../../models/camera/live_view_button_state'
import { ConfirmationDialog, NoticeDialog } from '../../../widgets/frames/confirmation_dialog'
import { type LiveViewObstacle, type LiveViewPageResult, liveViewRoute } from '../../live_view/live_view_routes'
import { openDevicePlanPage, openLiveViewPurchase } from '../../plans/plans_api'
import { FirmwareUpdateUseCase } from '../firmware_update_use_case'
import { EnablePhotoRequestsFlow } from './enable_photo_requests_flow'
import { liveViewFlowTexts as texts } from './live_view_flow_texts'
import { LowLiveViewMinutesDialog } from './low_live_view_minutes_dialog'

/** A camera needs this time after a live view before it can start another one. */
const cooldownMs = 10_000

/**
 * These states can pass by themselves or be changed elsewhere, so `start` fetches the device state
 * once more before it acts on them. If an `inactive` camera turns out to be `active`, the live
 * view opens instead of a message.
 */
const temporaryStates: readonly LiveViewButtonState[] = ['inactive', 'liveViewIsAlreadyActive', 'onDemandDisabled']
/**
 * In these states of the live view button, the camera is reloaded before the app offers a purchase. The user may have
 * bought live view or minutes in the meantime, or the plan may be paused now.
 */
const purchaseStates: readonly LiveViewButtonState[] = ['outOfMinutes', 'left10minutes', 'left5minutes', 'upgradePlan']

/** States that follow from the camera's firmware and battery. They are wrong if the camera hasn't reported them. */
const statesByStatus: readonly LiveViewButtonState[] = ['needFirmware', 'pendingFirmware', 'lowBattery']

/**
 * The values are the beginnings of analytics event names, so changing them renames the events.
 */
const analyticsPlaces = { homePage: 'Homepage', liveView: 'Live View' } as const
/**
 * `before` gives `homePage` and `after` gives `liveView`. The result is a key of `analyticsPlaces`
 * and also the `openingSource` of a purchase.
 */
const openingSourceOf = (when: BeforeOrAfterLiveView) => (when === 'before' ? 'homePage' : 'liveView')

/**
 * A camera without a subscription counts as having 0 seconds left, so callers that must tell the
 * two apart have to check `subscription` themselves.
 */
const secondsLeftOf = ({ subscription }: AppCameraModel) =>
  subscription ? getLiveViewSecondsLeftInPlan(subscription) : 0

/**
 * The constructor takes its type from this object, so a service added here is available as
 * `this.services` plus its key without further declarations.
 */
const dependenciesOf = (get: DependencyGetter) => ({
  cloud: get(CloudProvider),
  router: get(Router),
  feedback: get(Feedback),
  cameras: get(CamerasBloc),
  liveViews: get(LiveViewUseCase),
  minutes: get(LiveViewLowMinutesUseCase),
  analytics: get(LiveViewAnalyticsUseCase),
  allAnalytics: get(AnalyticsUseCase),
  firmware: get(FirmwareUpdateUseCase),
  statusEvents: get(BreadCrumbProvider),
  quickConnect: get(EnablePhotoRequestsFlow),
})

/** Opens a live view, or explains why that's impossible. Shows messages after the live view has ended. */
export class LiveViewFlow {
  static readonly provided = provideWhileSignedIn(get => new LiveViewFlow(dependenciesOf(get)))

  /**
   * True from the first request of `start` until `#start` is about to show something, or until
   * `start` ends.
   */
  #isStarting = false
  /**
   * Set when the live view page closes, whatever its result. It holds one camera at a time, so a
   * live view of a second camera replaces the first one's cooldown.
   */
  #lastLiveView: { readonly id: string; readonly endedAt: number } | undefined

  constructor(private readonly services: ReturnType<typeof dependenciesOf>) {}

  /**
   * Starts a live view, or tells the user why that's not possible. Never rejects. Ignores further taps while a live
   * view is being started.
   */
  async start(camera: AppCameraModel): Promise<void> {
    // These checks come before the flag is set, so their early returns have nothing to reset.
    if (this.#isStarting) return
    if (this.services.cloud.isDemoMode) return this.#showMessage(commonTexts.notSupportedInDemoModeError, 'info')
    if (!hasPermission(camera, 'requestLiveView')) return this.#showMessage(texts.liveViewNotShared, 'info')
    // Some web views don't support WebRTC. Check this first, so that the app doesn't sell live minutes there.
    if (!('RTCPeerConnection' in globalThis)) return this.#showNotice(texts.liveViewUnsupported)
    // Set before the first `await`, so a second tap finds it already true.
    this.#isStarting = true
    try {
      await this.services.feedback.runIfConnected(async () => {
        const state = await this.#stateOf(camera)
        // A missing plan or subscription leads to a reload whatever the state is, since `#start`
        // would otherwise turn to plan pages or messages on the basis of old data.
        if (!camera.isPlanKnown || !camera.hasSubscription || purchaseStates.includes(state)) {
          const reloaded = await this.services.feedback.whileLoading(this.#reload(camera))
          // The state is worked out again from the reloaded camera. If the user has just bought
          // minutes, `outOfMinutes` can become `active` here, and no offer appears.
          return this.#start(reloaded, await this.#stateOf(reloaded))
        }
        // The remaining states, such as `active` or `needFirmware`, are acted on with the camera
        // as given, without another request at this point.
        if (!temporaryStates.includes(state)) return this.#start(camera, state)
        // Load the camera's current state first, since the state on the card may be a minute old.
        const updated = await this.services.feedback.whileLoading(this.#withCurrentState(camera))
        return this.#start(updated, await this.#stateOf(updated))
      })
    } catch (error) {
      AppLogger.e('Failed to start a live view', error)
      this.services.feedback.showFailure(error, commonTexts.somethingWentWrongError)
    } finally {
      // Needed when something fails before `#start` has cleared the flag. If it stayed true, later
      // taps would be ignored.
      this.#isStarting = false
    }
  }

  /**
   * Combines the camera's own data with what only the app knows: a pending firmware update, the
   * cooldown and a due warning about minutes. Call it again whenever the camera object is
   * replaced, since its result belongs to that object's data.
   */
  async #stateOf(camera: AppCameraModel): Promise<LiveViewButtonState> {
    const secondsLeft = secondsLeftOf(camera)
    // Awaited before `dueWarning` below, so that the warning is looked up after any reset for the
    // current number of seconds.
    await this.services.minutes.checkAndReset(camera.id, secondsLeft)
    const last = this.#lastLiveView
    // 7,000 ms after the end, the same camera is still cooling down; at exactly 10,000 ms it no
    // longer is. Before the first live view `last` is undefined, the ids differ and the result is
    // false.
    const isCoolingDown = last?.id === camera.id && getMillisecondsSince(last.endedAt) < cooldownMs
    return liveViewButtonState(camera, {
      isFirmwarePending: this.services.statusEvents.eventsByDevice.value.get(camera.id)?.includes('pendingFW') ?? false,
      isCameraNotReady: isCoolingDown,
      lowMinutesPopupType: await this.services.minutes.dueWarning(camera.id, 'before', secondsLeft),
    })
  }

  /**
   * Refreshes the camera in the shared list and reads it back from there. Falls back to the given
   * camera if the list has no data or no longer contains it.
   */
  async #reload(camera: AppCameraModel): Promise<AppCameraModel> {
    await this.services.cameras.refreshItem(camera.id)
    return this.services.cameras.container.value.data?.cameras.find(({ id }) => id === camera.id) ?? camera
  }

  /**
   * Fetches just the device state, which is less than `#reload` does, and lays it over the given
   * camera. The plan and the minutes therefore stay as they were.
   */
  async #withCurrentState(camera: AppCameraModel): Promise<AppCameraModel> {
    try {
      const [state] = await this.services.cloud.send(getCameraStates([camera.id]))
      // An empty answer leaves `state` undefined and keeps the camera unchanged. The new fields
      // are spread last, so that they replace the old ones.
      return state ? { ...camera, ...getCameraFieldsFromDeviceState(state) } : camera
    } catch (error) {
      // A failure isn't shown to the user: the flow goes on with the state it already had.
      AppLogger.d(`Failed to load the camera's state: ${error}`)
      return camera
    }
  }

  /**
   * Acts on a state that must have been worked out from this same camera. It can call itself with
   * an updated camera, and `#warnAboutMinutes` calls it again when the user starts despite the
   * warning.
   */
  async #start(camera: AppCameraModel, state: LiveViewButtonState): Promise<void> {
    AppLogger.d(`LiveViewFlow.start: cameraId:${camera.id}, state:${state}`)
    const hasLiveView = supportsLiveView(camera.model)
    // Cameras without a subscription or without live view skip this, because the checks below
    // answer them without looking at firmware or battery.
    if (camera.hasSubscription && hasLiveView && !hasReportedStatus(camera) && statesByStatus.includes(state)) {
      const updated = await this.services.cameras.getWithStatus(camera)
      // Ends without a message of its own if no camera came back. Otherwise, the state is worked
      // out again, now from reported values.
      return updated && this.#start(updated, await this.#stateOf(updated))
    }
    // From now on, the next page or dialog prevents double taps. Links can start another live view on top of it.
    this.#isStarting = false
    // Without the plan, the app doesn't know how many minutes are left.
    if (!camera.isPlanKnown) return this.#showMessage(texts.liveViewConnectionFails, 'error')
    // A user who can't change the plan of a device without live view passes both checks inside and
    // gets the `hasNoLiveView` message below.
    if (!camera.hasSubscription) {
      // This page offers to choose or resume a plan, and names the price.
      if (hasPermission(camera, 'changeSubscription')) return openDevicePlanPage(this.services.router, camera)
      if (hasLiveView) return this.#showNotice(texts.liveViewWithoutPlan)
    }
    // Links and notifications can name any device.
    if (!hasLiveView) return this.#showMessage(texts.hasNoLiveView(camera.name), 'info')
    const track = (name: string) => this.services.analytics.track(name, camera)
    switch (state) {
      case 'active':
        return this.#open(camera)
      case 'subscriptionNotPaid':
        return this.#offerPlan(camera)
      case 'upgradePlan':
        return this.#offerLiveView(camera)
      case 'needFirmware':
        return this.#offerFirmware(camera)
      case 'pendingFirmware':
        return this.#showMessage(texts.liveViewAfterFirmwareUpdate, 'successful')
      case 'liveViewIsAlreadyActive':
        // Here, -1 stands for a missing subscription, which keeps it apart from a plan with 0
        // seconds left.
        this.services.analytics.track('Live View Start_Failed_Already Active Session', camera, {
          'Live View Seconds Left': camera.subscription ? secondsLeftOf(camera) : -1,
          'Time to Fail the stream': '0 Seconds',
        })
        await this.#showNotice(texts.liveViewAlreadyActive)
        // The list reloads after the notice is closed, and nothing waits for it.
        void this.services.cameras.request.reload()
        return
      case 'lowBattery': {
        track('Live View Homepage - Low Battery')
        const { title, captureMessage } = texts.liveViewBatteryTooLow
        await this.#showNotice({ title, message: captureMessage })
        void this.services.cameras.request.reload()
        return
      }
      case 'onDemandDisabled':
        // The flow ends with this offer, even if the user agrees: the camera turns on quick
        // connect at its next sync, so a live view can't follow at once.
        if (hasPermission(camera, 'changeSettings')) return this.services.quickConnect.offer(camera)
        return this.#showMessage(texts.liveViewOnDemandOff, 'info')
      case 'left10minutes':
        return this.#warnAboutMinutes(camera, 'tenMinutes', 'before')
      case 'left5minutes':
        return this.#warnAboutMinutes(camera, 'fiveMinutes', 'before')
      case 'outOfMinutes':
        track('Live View Ended_out of minutes')
        return this.#offerMinutes(camera, 'homePage')
      // The camera is probably busy with a photo. Without a message, the tap would seem to have no effect.
      case 'inactive':
        return this.#showMessage(texts.liveViewCameraBusy, 'info')
      case 'cameraNotReady':
        return this.#showMessage(texts.liveViewCameraNotReady, 'info')
    }
  }

  /**
   * Stays pending while the live view page is open, since `push` resolves with the page's result.
   * The lines after it are the clean-up and the follow-up.
   */
  async #open(camera: AppCameraModel): Promise<void> {
    this.services.analytics.track('Live View Homepage - Start', camera)
    void this.services.allAnalytics.trackForPush('live_view_started')
    // Not awaited, so the page opens without waiting for the server. The page receives the
    // promise, and a failed request resolves it to undefined.
    const obstacle = this.#findObstacle(camera)
    const remainingSeconds = secondsLeftOf(camera)
    const result = await this.services.router.push(liveViewRoute, { camera, remainingSeconds, obstacle })
    AppLogger.i(`LiveViewFlow: returned from LiveView with result: ${result}`)
    // Recorded before the result is handled, so the cooldown also covers a live view that is
    // started while a message or dialog is showing.
    this.#lastLiveView = { id: camera.id, endedAt: Date.now() }
    // Live view has changed the camera's remaining minutes, state and battery.
    void this.services.cameras.refreshItem(camera.id)
    void this.services.statusEvents.request.reload()
    if (result) await this.#handleResult(camera, result)
  }

  /**
   * Runs after the page has closed. An undefined result doesn't get here, so leaving the page
   * without one shows nothing.
   */
  async #handleResult(camera: AppCameraModel, result: LiveViewPageResult): Promise<void> {
    const track = (name: string) => this.services.analytics.track(name, camera)
    switch (result) {
      case 'error':
        return this.#showMessage(texts.liveViewConnectionFails, 'error')
      case 'timeout':
        return this.#showMessage(texts.liveViewTimeout, 'error')
      case 'rtcConnectionLost':
        return this.#showMessage(texts.liveViewConnectionLost, 'error')
      case 'cameraStopped':
        return this.#showMessage(texts.liveViewCameraStopped, 'error')
      case 'accessLost':
        return this.#showMessage(texts.liveViewAccessLost, 'error')
      case 'alreadyStarted':
        return this.#showNotice(texts.liveViewAlreadyActive)
      case 'outOfMinutes':
        return this.#offerMinutes(camera, 'liveView')
      case 'left10minutes':
      case 'left5minutes': {
        // Remembered before the request. If the user has moved on by the time the answer arrives,
        // no dialog appears over the other page.
        const isStillHere = this.services.feedback.rememberPlace()
        const obstacle = await this.#findObstacle(camera)
        if (!isStillHere()) return
        // The battery notice comes first and must be closed before the warning about minutes
        // opens. The obstacle `alreadyStarted` is ignored here.
        if (obstacle === 'lowBattery') await this.#showLowBattery(camera)
        return this.#warnAboutMinutes(camera, result === 'left10minutes' ? 'tenMinutes' : 'fiveMinutes', 'after')
      }
      case 'completedAfterLowBattery':
        track('Live View Ended_low battery')
        await this.#showLowBattery(camera)
        // Tracked when the notice has been closed, unlike the event before it.
        track('Live View Ended_low battery_Close')
        return
      case 'completedAfter5Minutes':
      case 'completedAfterExtended5Minutes':
        // Both 5-minute results share this text; `completedAfterExtended10Minutes` passes 10 and
        // the next one 15.
        return this.#showEnd(camera, 5)
      case 'completedAfterExtended10Minutes':
        return this.#showEnd(camera, 10)
      case 'completedAfterExtended15Minutes':
        return this.#showEnd(camera, 15)
    }
  }

  async #showEnd(camera: AppCameraModel, minutes: number): Promise<void> {
    this.services.analytics.track('Live View Ended_5 Minutes', camera)
    const { title, message, messageWithUpdate } = texts.liveViewStreamEnded
    // With firmware that allows longer sessions, a notice names the minutes. Otherwise, the same
    // moment is used to offer an update, and the message carries no number.
    if (!isFirmwareTooOldForLongerSessions(camera)) await this.#showNotice({ title, message: message(minutes) })
    else {
      const question = { title, message: messageWithUpdate, action: texts.actionProceed }
      if (await this.services.feedback.dialog(ConfirmationDialog, question)) await this.#offerFirmware(camera)
    }
    this.services.analytics.track('Live View Ended_5 Minutes_Close', camera)
  }

  /**
   * Returns what prevents a live view now: someone else is watching, or the last live view failed because of a low
   * battery. Asks the server, since the app's camera list may be outdated. Undefined if the request fails.
   */
  async #findObstacle(camera: AppCameraModel): Promise<LiveViewObstacle | undefined> {
    // On a weak signal, the request to stop the user's own last live view may not have arrived yet.
    const mayBeOurs = this.services.liveViews.mayRun(camera.id)
    try {
      const states = await this.services.cloud.send(getCameraStates([camera.id]))
      // Matched by id rather than by position. Without a match, `state` is undefined and no
      // obstacle is reported.
      const state = states.find(each => each.physicalDeviceIdentifiers === camera.id)?.deviceState
      const isStarted = state?.onDemandState === 'streamRequested' || state?.onDemandState === 'streamStarted'
      // A running stream counts as an obstacle if it can't be the user's own. With `mayBeOurs`
      // true, `streamStarted` passes both checks and gives undefined.
      if (isStarted && !mayBeOurs) return 'alreadyStarted'
      if (state?.onDemandState === 'streamFailed' && isLowBatteryError(state.onDemandError)) return 'lowBattery'
    } catch (error) {
      AppLogger.w(`showLowBatteryIfNeeded(): can't get a camera status: ${error}`)
    }
    return undefined
  }

  async #showLowBattery(camera: AppCameraModel): Promise<void> {
    this.services.analytics.track('Live View Homepage - Low Battery', camera)
    const { title, continueMessage } = texts.liveViewBatteryTooLow
    await this.#showNotice({ title, message: continueMessage })
  }

  /**
   * Shows the warning before or after a live view. Starting from the dialog is possible just
   * before one, so `when` decides both the buttons and the follow-up.
   */
  async #warnAboutMinutes(
    camera: AppCameraModel,
    type: LowMinutesPopupType,
    when: BeforeOrAfterLiveView,
  ): Promise<void> {
    const secondsLeft = secondsLeftOf(camera)
    // Marked before the dialog opens, so the warning counts as shown however the user closes it.
    void this.services.minutes.markShown(camera.id, type, when, secondsLeft)
    // For example, `tenMinutes` with `before` gives "Homepage - 10minpop-up", and `fiveMinutes`
    // with `after` gives "Live View - 5minpop-up".
    const popup = `${analyticsPlaces[openingSourceOf(when)]} - ${type === 'tenMinutes' ? '10' : '5'}minpop-up`
    const track = (name: string) => this.services.analytics.track(name, camera)
    track(popup)
    const message = type === 'tenMinutes' ? texts.liveView10minutes : texts.liveView5minutes
    const warning = { ...message, canStart: when === 'before' }
    const choice = await this.services.feedback.dialog(LowLiveViewMinutesDialog, warning, { closesOnOutsideTap: false })
    if (choice === 'buy') {
      track(`${popup}_Renew`)
      const liveViewAction = type === 'tenMinutes' ? 'renewWhenLeft10minutes' : 'renewWhenLeft5minutes'
      // After a live view, any choice but `buy` counts as a cancel. Before one, closing the dialog
      // without a choice ends the flow and tracks nothing.
      await openLiveViewPurchase(this.services.router, { camera, liveViewAction, openingSource: openingSourceOf(when) })
    } else if (when === 'after') track(`${popup}_Cancel`)
    else if (choice === 'start') {
      track(`${popup}_start live view`)
      // This state is derived from the camera alone, without the cooldown and the due warning that
      // `#stateOf` adds. Passing through `#start` keeps its other checks in force.
      await this.#start(camera, onDemandLiveViewButtonState(camera))
    }
  }

  /** Offers to open the page of an unpaid plan, where the payment card can be changed. */
  async #offerPlan(camera: AppCameraModel): Promise<void> {
    const { title, message, messageToOthers } = texts.liveViewSubscriptionNotPaid
    // Users who may not see the plan get a notice without a button, since the plan page would be
    // of no use to them.
    if (!hasPermission(camera, 'viewSubscription')) return this.#showNotice({ title, message: messageToOthers })
    const question = { title, message, action: texts.seePlan }
    if (await this.services.feedback.dialog(ConfirmationDialog, question))
      openDevicePlanPage(this.services.router, camera)
  }

  async #offerLiveView(camera: AppCameraModel): Promise<void> {
    const popup = 'Homepage - Activate Live View popup'
    this.services.analytics.track(popup, camera)
    const question = { ...texts.liveViewUpgradePlan, action: texts.addLiveView }
    const isAccepted = await this.services.feedback.dialog(ConfirmationDialog, question)
    // Closing the dialog without an answer is tracked as a cancel here, unlike in `#offerMinutes`.
    this.services.analytics.track(`${popup}_${isAccepted ? 'Upgrade' : 'cancel'}`, camera)
    if (!isAccepted) return
    const isPaid = await openLiveViewPurchase(this.services.router, {
      camera,
      liveViewAction: 'activation',
      openingSource: 'homePage',
    })
    // The firmware is judged only if the camera has reported its status; without a report, an
    // update could be offered for no reason.
    if (isPaid && hasReportedStatus(camera) && !hasLiveViewFirmware(camera)) await this.#offerFirmware(camera)
  }

  /**
   * Serves both a tap without minutes left and a live view that used them up. `openingSource`
   * tells the two apart in the analytics and for the purchase page.
   */
  async #offerMinutes(camera: AppCameraModel, openingSource: 'homePage' | 'liveView'): Promise<void> {
    const popup = `${analyticsPlaces[openingSource]} - Outofminpop-up`
    this.services.analytics.track(popup, camera)
    const { subscription } = camera
    const isEnding = subscription !== undefined && isLiveViewEnding(subscription)
    const { title, message, messageWithOffer, endingMessage, endingMessageWithOffer } = texts.liveViewOutOfMinutes
    if (!hasPermission(camera, 'changeSubscription')) {
      const notice = { title, message: isEnding ? endingMessage : message }
      // Someone who can't buy learns either that the minutes are used up or, if the plan has no
      // live view enabled, that the owner's plan lacks it.
      return this.#showNotice(subscription?.liveViewEnabled ? notice : texts.liveViewNotInOwnersPlan)
    }
    const question = { title, message: isEnding ? endingMessageWithOffer : messageWithOffer, action: texts.buyMinutes }
    const isAccepted = await this.services.feedback.dialog(ConfirmationDialog, question)
    // Undefined means that the dialog closed without an answer, so neither event is tracked. False
    // is an answer and counts as a cancel.
    if (isAccepted === undefined) return
    this.services.analytics.track(`${popup}_${isAccepted ? 'Renew' : 'Cancel'}`, camera)
    if (isAccepted)
      await openLiveViewPurchase(this.services.router, {
        camera,
        liveViewAction: 'renewWhenOutOfMinutes',
        openingSource,
      })
  }

  /**
   * Asks twice, first about the update and then about erasing the storage, with the battery check
   * in between. The update is requested only after both agreements; either refusal ends with a
   * message that the update is required.
   */
  async #offerFirmware(camera: AppCameraModel): Promise<void> {
    const track = (step: string) => this.services.analytics.track(`Activate Live View_Firmwareupdate${step}`, camera)
    // The empty step gives the base event name, and each later step appends to it, as in "Activate
    // Live View_Firmwareupdate_Cancel".
    track('')
    const offer = { ...texts.liveViewFirmwareUpdate, action: texts.actionProceed }
    if (!(await this.services.feedback.dialog(ConfirmationDialog, offer))) {
      track('_Cancel')
      return this.#showMessage(texts.liveViewFirmwareUpdateRequiredPopUp, 'error')
    }
    track('_Proceed')
    if (!hasEnoughBatteryForFirmwareUpdate(camera)) {
      this.services.analytics.track('AActivate Live View_Firmwareupdate_Proceed_LowBattery', camera)
      return this.#showNotice({ title: texts.settingsUpdateLimitationDialogTitle, message: texts.updateNeedsBattery })
    }
    track('_Proceed_SDFormat')
    if (!(await this.services.feedback.dialog(ConfirmationDialog, getStorageErasureQuestion(camera.model)))) {
      track('_Proceed_SDFormat_Cancel')
      return this.#showMessage(texts.liveViewFirmwareUpdateRequiredPopUp, 'error')
    }
    track('_Proceed_SDFormat_Format')
    const messages = { done: texts.liveViewAfterFirmwareUpdate, failed: texts.liveViewUpdateFailed }
    await this.services.feedback.change(this.services.firmware.update(camera.id), messages, { showsSuccess: true })
  }

  /**
   * Resolves when the notice is closed and drops the dialog's result, so callers can await it to
   * run steps in order.
   */
  async #showNotice(notice: { readonly title: string; readonly message: string }): Promise<void> {
    await this.services.feedback.dialog(NoticeDialog, notice)
  }

  #showMessage(text: string, type: 'error' | 'successful' | 'info'): void {
    this.services.feedback.showMessage(text, { type })
  }
}
