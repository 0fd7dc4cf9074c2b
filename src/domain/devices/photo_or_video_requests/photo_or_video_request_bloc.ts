import { BehaviorSubject } from 'rxjs'
import * as z from 'zod/mini'
import { commonTexts } from '../../../kernel/common_texts'
import { DisposableResources } from '../../../kernel/disposables'
import { Feedback } from '../../../kernel/feedback'
import { type DependencyGetter, provideWhileSignedIn } from '../../../kernel/scope'
import type { ObservableValue } from '../../../kernel/state'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import {
  isLowBatteryError,
  type OnDemandState,
  type OnDemandType,
} from '../../../models/camera/current_camera_activity'
import { isPhotoOrVideoRequestPending, isTimeout } from '../../../models/camera/photo_and_video_request_rules'
import { defineUserPreference, PreferenceStore } from '../../../storage/preference_store'
import { GalleryBloc } from '../../gallery/gallery_bloc'
import { AutomaticMediaPurchases } from '../../plans/automatic_media_purchases'
import { paymentProtectionTexts } from '../../plans/payment_protection_texts'
import { CamerasBloc } from '../cameras_bloc'
import { BreadCrumbProvider } from '../status_events/bread_crumb_provider'
import { LocalCamerasUseCase } from '../stored_on_phone/local_cameras_use_case'
import { type OnDemandError, OnDemandUseCase, type PlanMediaLimitError } from './on_demand_use_case'
import { photoOrVideoRequestTexts as texts } from './photo_or_video_request_texts'

/** States of a photo or video request that the app sets itself. `timedOut` is only shown for some seconds. */
export type LocalPhotoOrVideoRequestState = 'sending' | 'timedOut'

const timeoutShownMs = 10_000
/**
 * How long after a request the app still announces the requested photo or video. Some cameras sync only once a day, so
 * results can be days late.
 */
const resultRelevantMs = 7 * 24 * 60 * 60_000

const errorTexts = {
  notSupported: texts.camerasOnDemandNotSupportedError,
  unclear: texts.unclear,
  cardRefused: texts.cardRefused,
  error: texts.camerasOnDemandError,
  ...commonTexts.deviceRefusals,
  otherPayment: () => paymentProtectionTexts.otherPayment,
  notStored: () => paymentProtectionTexts.notStored,
} as const satisfies Record<Exclude<OnDemandError, PlanMediaLimitError>, (name: string) => string>

/**
 * Requests whose result hasn't been shown yet, by camera ID. `former` is the URL of the camera's previous photo: if the
 * URL is still the same, no new photo has arrived.
 */
const pendingRequests = defineUserPreference(
  'on_demand_asked',
  z.record(z.string(), z.object({ former: z.optional(z.string()), at: z.number() })),
  {},
)

const dependenciesOf = (get: DependencyGetter) => ({
  requests: get(OnDemandUseCase),
  devices: get(LocalCamerasUseCase),
  cameras: get(CamerasBloc),
  statusEvents: get(BreadCrumbProvider),
  gallery: get(GalleryBloc),
  feedback: get(Feedback),
  preferences: get(PreferenceStore),
  automaticPurchases: get(AutomaticMediaPurchases),
})

/**
 * Requests photos and videos, and shows a message when they arrive, wherever the user is in the app. If the app was
 * restarted in the meantime, it detects the result by comparing the camera's state with the cached state.
 */
export class PhotoOrVideoRequestBloc {
  static readonly provided = provideWhileSignedIn(get => new PhotoOrVideoRequestBloc(dependenciesOf(get)))

  readonly #requestStates = new BehaviorSubject<ReadonlyMap<string, LocalPhotoOrVideoRequestState>>(new Map())
  readonly #states = new Map<string, OnDemandState | undefined>()
  readonly #disposables = new DisposableResources()

  constructor(private readonly services: ReturnType<typeof dependenciesOf>) {
    this.#disposables.add(
      services.devices.cameras.records.subscribe((records = []) => {
        for (const camera of records) this.#handleState(camera)
      }),
    )
  }

  /** Requests that are being sent or have just timed out, by camera ID. */
  get requestStates(): ObservableValue<ReadonlyMap<string, LocalPhotoOrVideoRequestState>> {
    return this.#requestStates
  }

  /**
   * Requests a photo or video. Never rejects: a message tells the user why a request failed. Returns a value only if
   * the plan's limit is reached, so that the caller can offer to buy more. With `force`, a video beyond the limit is
   * bought without asking. If `force` is undefined, the user's setting decides.
   */
  async request(camera: AppCameraModel, type: OnDemandType, force?: boolean): Promise<PlanMediaLimitError | undefined> {
    const { id, name, imagePaths } = camera
    if (this.#requestStates.value.get(id) === 'sending') return undefined
    this.#setRequestState(id, 'sending')
    this.services.feedback.clearMessage()
    let outcome = await this.services.requests.requestOnDemand(id, type, force === true)
    const mayBuy = outcome === 'videoLimitReached' && force === undefined
    if (mayBuy && (await this.services.automaticPurchases.isAllowedFor(id, camera)))
      outcome = await this.services.requests.requestOnDemand(id, type, true)
    if (this.#disposables.isClosed) return undefined
    this.#setRequestState(id, undefined)
    if (outcome === 'photoLimitReached' || outcome === 'videoLimitReached') {
      // The plan may have been paused on another phone.
      void this.services.cameras.refreshItem(id)
      return outcome
    }
    // Quick connect may have been turned off on another phone.
    if (outcome === 'notSupported') void this.services.cameras.refreshItem(id)
    if (outcome !== 'taken') {
      // Without a connection, a general offline message replaces errors. `force` prevents that for specific messages:
      // the user must know, for example, that the camera may have received the request.
      this.services.feedback.showMessage(errorTexts[outcome](name), { type: 'error', force: outcome !== 'error' })
    }
    if (outcome === 'taken' || outcome === 'unclear') {
      const request = { former: urlWithoutSignature(imagePaths), at: Date.now() }
      this.services.preferences.change(pendingRequests, pending => ({ ...pending, [id]: request }))
    }
    return undefined
  }

  dispose(): void {
    this.#disposables.dispose()
  }

  #handleState(camera: AppCameraModel): void {
    const { id, onDemandState } = camera
    const isNew = !this.#states.has(id)
    const previous = this.#states.get(id)
    this.#states.set(id, onDemandState)
    if (isNew || previous === onDemandState) return
    const hasTimedOut = isTimeout(onDemandState) || onDemandState === 'disconnect'
    if (hasTimedOut && isPhotoOrVideoRequestPending(previous)) this.#showTimeout(camera)
    // Also show the result if the state `photoUploaded` was missed, because the upload started and ended between two
    // responses.
    else if (
      onDemandState === 'photoUploaded' ||
      (isPhotoOrVideoRequestPending(previous) && !isPhotoOrVideoRequestPending(onDemandState))
    )
      void this.#showResult(id)
  }

  #showTimeout({ id, name, onDemandError }: AppCameraModel): void {
    this.#setRequestState(id, 'timedOut')
    const timer = setTimeout(() => {
      // Only remove `timedOut`: by now, the user may have sent a new request, which has another state.
      if (this.#requestStates.value.get(id) === 'timedOut') this.#setRequestState(id, undefined)
    }, timeoutShownMs)
    this.#disposables.add(() => clearTimeout(timer))
    if (!this.#takePending(id)) return
    const reason = isLowBatteryError(onDemandError) ? texts.camerasODLowBattery : texts.camerasODTimeout
    this.services.feedback.showMessage(reason(name), { type: 'error' })
  }

  async #showResult(id: string): Promise<void> {
    await this.services.cameras.refreshItem(id)
    if (this.#disposables.isClosed) return
    this.services.gallery.outdate()
    void this.services.statusEvents.request.reload()
    const camera = this.services.devices.cameras.find(id)
    const request = this.#takePending(id)
    if (!camera || !request || urlWithoutSignature(camera.imagePaths) === request.former) return
    // The camera may have taken the latest photo by itself, and somebody else may have requested another kind.
    if (camera.isOnDemandImage === false) return
    this.services.feedback.showMessage(texts.arrived(camera.name, camera.isVideoContent === true), {
      type: 'successful',
    })
  }

  /** Returns and removes the camera's pending request, so that its result is announced only once. */
  #takePending(id: string) {
    const { [id]: request, ...others } = this.services.preferences.of(pendingRequests).value
    if (request) this.services.preferences.set(pendingRequests, others)
    return request && Date.now() - request.at < resultRelevantMs ? request : undefined
  }

  #setRequestState(id: string, state: LocalPhotoOrVideoRequestState | undefined): void {
    const states = new Map(this.#requestStates.value)
    if (state) states.set(id, state)
    else states.delete(id)
    this.#requestStates.next(states)
  }
}

/**
 * Returns the first photo's URL without its signature, which differs in each response even if the photo is the same.
 */
const urlWithoutSignature = (paths: readonly string[] | undefined): string | undefined => paths?.[0]?.split('?')[0]
