import { BehaviorSubject } from 'rxjs'
import * as z from 'zod/mini'
import { Disposables } from '../../kernel/disposables'
import { Feedback } from '../../kernel/feedback'
import { inHome } from '../../kernel/scope'
import type { Value } from '../../kernel/state'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { isLowBatteryError, isVideoRequest, type OnDemandState, type OnDemandType } from '../../models/camera/on_demand'
import { isAwaited, isTimeout } from '../../models/camera/on_demand_offer'
import { Choices, userChoice } from '../../storage/choices'
import { GalleryBloc } from '../gallery/gallery_bloc'
import { buysWithoutAsking } from '../plans/beyond_plan'
import { BreadCrumbProvider } from './bread_crumb_provider'
import { CamerasBloc } from './cameras_bloc'
import { LocalCamerasUseCase } from './local_cameras_use_case'
import { onDemandTexts as texts } from './on_demand_texts'
import { type OnDemandError, type OnDemandLimit, OnDemandUseCase } from './on_demand_use_case'

/** What the app itself knows of a request besides the camera's state. */
export type RequestMoment = 'sending' | 'timedOut'

const timeoutShownMs = 10_000
/** Some cameras call once a day. Who has been away for longer than a week has other things to hear of. */
const worthTellingMs = 7 * 24 * 60 * 60_000

const refusals = {
  notSupported: texts.camerasOnDemandNotSupportedError,
  unclear: texts.unclear,
  cardRefused: texts.cardRefused,
  error: texts.camerasOnDemandError,
} as const satisfies Record<Exclude<OnDemandError, OnDemandLimit>, (name: string) => string>

/** What was asked for and hasn't been told of yet, by camera, and the picture that the camera showed then. */
const askedRequests = userChoice(
  'on_demand_asked',
  z.record(z.string(), z.object({ isVideo: z.boolean(), former: z.optional(z.string()), at: z.number() })),
  {},
)

/**
 * The photos and videos that the user asks for, from the tap to the new picture, wherever they are by then. What came of
 * them while the app was closed is found by what the phone had kept of the camera.
 */
export class OnDemandBloc {
  static readonly provided = inHome(
    get =>
      new OnDemandBloc(
        get(OnDemandUseCase),
        get(LocalCamerasUseCase),
        get(CamerasBloc),
        get(BreadCrumbProvider),
        get(GalleryBloc),
        get(Feedback),
        get(Choices),
      ),
  )

  readonly #moments = new BehaviorSubject<ReadonlyMap<string, RequestMoment>>(new Map())
  readonly #states = new Map<string, OnDemandState | undefined>()
  readonly #opened = new Disposables()

  constructor(
    private readonly requests: OnDemandUseCase,
    private readonly local: LocalCamerasUseCase,
    private readonly cameras: Pick<CamerasBloc, 'refreshItem'>,
    private readonly crumbs: Pick<BreadCrumbProvider, 'refresh'>,
    private readonly gallery: Pick<GalleryBloc, 'expire'>,
    private readonly feedback: Pick<Feedback, 'showMessage' | 'forgetMessage'>,
    private readonly choices: Choices,
  ) {
    this.#opened.add(
      local.cameras.records.subscribe((records = []) => {
        for (const camera of records) this.#follow(camera)
      }),
    )
  }

  /** By the cameras' ids. */
  get moments(): Value<ReadonlyMap<string, RequestMoment>> {
    return this.#moments
  }

  /**
   * Never fails: the user hears why a camera wasn't asked. A used-up plan is told to the caller, who can offer more. With
   * `force` a video is bought then.
   */
  async ask(
    { id, name, imagePaths }: AppCameraModel,
    type: OnDemandType,
    force = this.choices.of(buysWithoutAsking).value,
  ): Promise<OnDemandLimit | undefined> {
    if (this.#moments.value.get(id) === 'sending') return undefined
    this.#setMoment(id, 'sending')
    this.feedback.forgetMessage()
    const outcome = await this.requests.requestOnDemand(id, type, force)
    if (this.#opened.isClosed) return undefined
    this.#setMoment(id, undefined)
    if (outcome === 'photoLimitReached' || outcome === 'videoLimitReached') return outcome
    if (outcome !== 'taken') {
      // Also where the signal has gone since: the camera may be at it all the same.
      this.feedback.showMessage(refusals[outcome](name), { type: 'error', force: outcome === 'unclear' })
    }
    if (outcome === 'taken' || outcome === 'unclear') {
      const request = { isVideo: isVideoRequest(type), former: addressOf(imagePaths), at: Date.now() }
      this.choices.change(askedRequests, asked => ({ ...asked, [id]: request }))
    }
    return undefined
  }

  dispose(): void {
    this.#opened.dispose()
  }

  #follow(camera: AppCameraModel): void {
    const { id, onDemandState } = camera
    const isNew = !this.#states.has(id)
    const former = this.#states.get(id)
    this.#states.set(id, onDemandState)
    if (isNew || former === onDemandState) return
    const hasGivenUp = isTimeout(onDemandState) || onDemandState === 'disconnect'
    if (hasGivenUp && isAwaited(former)) this.#tellTimeout(camera)
    // Between two answers a camera may have been through several states.
    else if (onDemandState === 'photoUploaded' || (isAwaited(former) && !isAwaited(onDemandState))) void this.#show(id)
  }

  #tellTimeout({ id, name, onDemandError }: AppCameraModel): void {
    this.#setMoment(id, 'timedOut')
    const timer = setTimeout(() => {
      // A new request may be on its way by then.
      if (this.#moments.value.get(id) === 'timedOut') this.#setMoment(id, undefined)
    }, timeoutShownMs)
    this.#opened.add(() => clearTimeout(timer))
    if (!this.#takeAsked(id)) return
    const reason = isLowBatteryError(onDemandError) ? texts.camerasODLowBattery : texts.camerasODTimeout
    this.feedback.showMessage(reason(name), { type: 'error' })
  }

  async #show(id: string): Promise<void> {
    await this.cameras.refreshItem(id)
    if (this.#opened.isClosed) return
    this.gallery.expire()
    void this.crumbs.refresh()
    const camera = this.local.cameras.find(id)
    const asked = this.#takeAsked(id)
    if (!camera || !asked || addressOf(camera.imagePaths) === asked.former) return
    this.feedback.showMessage(texts.arrived(camera.name, asked.isVideo), { type: 'successful' })
  }

  /** Each request is told of once. */
  #takeAsked(id: string) {
    const { [id]: request, ...others } = this.choices.of(askedRequests).value
    if (request) this.choices.set(askedRequests, others)
    return request && Date.now() - request.at < worthTellingMs ? request : undefined
  }

  #setMoment(id: string, moment: RequestMoment | undefined): void {
    const moments = new Map(this.#moments.value)
    if (moment) moments.set(id, moment)
    else moments.delete(id)
    this.#moments.next(moments)
  }
}

/** Without its signature, which is another one each time. */
const addressOf = (paths: readonly string[] | undefined): string | undefined => paths?.[0]?.split('?')[0]
