/*
 * Decides what the score button offers for a photo and runs the scoring behind it. `score` and
 * `syncWithItem` start the work, which goes through BuckScoringUseCase and leaves its lasting
 * result in `states`; a scoring also reports its outcome once in `events`. Each scoring or load
 * registers an AbortController in `#jobs` under the photo's GUID, and its result is dropped once
 * that controller is aborted. `offerFor` and `canUpdate` don't look up the state themselves, so
 * the caller passes it in.
 */
import { BehaviorSubject, Subject } from 'rxjs'
import type { BuckScoreResponseModel } from '../../../cloud/api_calls/buck_scoring'
import { AppLogger } from '../../../diagnostics/app_logger'
import { Gatekeeper } from '../../../diagnostics/feature_flags/gatekeeper'
import { AppFailure } from '../../../kernel/failure'
import type { DependencyGetter } from '../../../kernel/scope'
import type { ObservableValue } from '../../../kernel/state'
import { hasPermission } from '../../../models/camera/device_access_rights'
import type { GalleryItemModel } from '../../../models/gallery/gallery_item_model'
import { buckScoreStatus, hasBuckBox, hasWhiteTailBuckTag } from '../../../models/gallery/recognized_animals_and_boxes'
import { BuckScoringUseCase } from './buck_scoring_use_case'

/** The state of one photo's buck score. During a recalculation, it still contains the previous score. */
interface BuckScoringState {
  readonly phase: 'idle' | 'scoring' | 'scored'
  readonly response?: BuckScoreResponseModel | undefined
}

type Outcome = 'completed' | 'recalculated'

export interface BuckScoringEvent {
  readonly about: Outcome | 'singleBuckNeeded' | 'failed'
  readonly imageGuid: string
  readonly response?: BuckScoreResponseModel
}

/** The state of the score button. */
type BuckScoreOffer = 'hidden' | 'getScore' | 'analyzing' | 'viewScore'

const singleBuckCode = 'BuckScoringSingleBuckRequired'

/** Buck scores of the photos that the user opens. Runs at most one scoring for each photo at a time. */
export class BuckScoringBloc {
  static readonly of = (get: DependencyGetter) => new BuckScoringBloc(get(BuckScoringUseCase), get(Gatekeeper))

  readonly events = new Subject<BuckScoringEvent>()
  readonly #states = new BehaviorSubject<ReadonlyMap<string, BuckScoringState>>(new Map())
  /**
   * Holds an entry from the start of a scoring or load until it ends or is aborted. Because both
   * share this map, `score` returns without effect while `#fetch` is loading the same photo.
   */
  readonly #jobs = new Map<string, AbortController>()

  constructor(
    private readonly scores: Pick<BuckScoringUseCase, 'requestScore' | 'resumeScore' | 'fetchScore'>,
    private readonly gatekeeper: Gatekeeper,
  ) {}

  /** The states of the buck scores, by the photo's GUID. Photos without a loaded or requested score have no state. */
  get states(): ObservableValue<ReadonlyMap<string, BuckScoringState>> {
    return this.#states
  }

  offerFor(item: GalleryItemModel, state: BuckScoringState | undefined): BuckScoreOffer {
    const isBuck = item.type === 'cameraPhoto' && item.imageSource === 'device' && hasWhiteTailBuckTag(item)
    if (!this.gatekeeper.isOn('buckScoring') || !isBuck || !hasBuckBox(item)) return 'hidden'
    // A local state outranks the status in the item, which may be older. For example, a failed
    // first scoring leaves the state `idle`, so an item that still says `inProgress` offers
    // `getScore` if the user may request it, and not `analyzing`.
    const status = state ? undefined : buckScoreStatus(item)
    if (state?.phase === 'scoring' || status === 'inProgress') return 'analyzing'
    if (state?.phase === 'scored' || status === 'completed') return 'viewScore'
    return mayRequest(item) ? 'getScore' : 'hidden'
  }

  canUpdate(item: GalleryItemModel, state: BuckScoringState | undefined): boolean {
    return state?.response?.canReScore === true && mayRequest(item)
  }

  /**
   * Resolves even if the scoring fails, since `#run` reports failures through `events`. With
   * `isAnew`, the present response goes along so that it stays visible and can be restored.
   */
  score(item: GalleryItemModel, { isAnew = false } = {}): Promise<void> {
    const previous = isAnew ? this.#states.value.get(item.imageGuid)?.response : undefined
    return this.#run(item, isAnew ? 'recalculated' : 'completed', previous, signal =>
      this.scores.requestScore(item, signal),
    )
  }

  /**
   * Loads a finished buck score, or waits for one that the server is still calculating. Stops waiting if the photo no
   * longer has the tag for bucks. Call this when the photo is shown or its details have changed.
   */
  async syncWithItem(item: GalleryItemModel): Promise<void> {
    if (!this.gatekeeper.isOn('buckScoring')) return
    const { imageGuid } = item
    const phase = this.#states.value.get(imageGuid)?.phase
    if (!hasWhiteTailBuckTag(item)) {
      this.#jobs.get(imageGuid)?.abort()
      // Frees the place at once, so that a new job can start if the tag returns while the aborted
      // one is still winding down.
      this.#jobs.delete(imageGuid)
      if (phase && phase !== 'idle') this.#set(imageGuid, { phase: 'idle' })
      return
    }
    const status = buckScoreStatus(item)
    if (this.#jobs.has(imageGuid)) return
    if (status === 'inProgress') {
      await this.#run(item, 'completed', undefined, signal => this.scores.resumeScore(item, signal))
    } else if (status === 'completed' && phase !== 'scored') await this.#fetch(item)
  }

  dispose(): void {
    for (const job of this.#jobs.values()) job.abort()
    this.#jobs.clear()
    this.events.complete()
  }

  async #run(
    { imageGuid }: GalleryItemModel,
    about: Outcome,
    previous: BuckScoreResponseModel | undefined,
    measure: (signal: AbortSignal) => Promise<BuckScoreResponseModel>,
  ): Promise<void> {
    // No `await` lies between this check and the new entry in `#jobs`, so two calls in a row can't
    // both get through.
    if (this.#jobs.has(imageGuid)) return
    const job = new AbortController()
    this.#jobs.set(imageGuid, job)
    this.#set(imageGuid, { phase: 'scoring', response: previous })
    try {
      const response = await measure(job.signal)
      // After an abort, `syncWithItem` may already have set the state to `idle`, and a late score
      // must not overwrite it.
      if (job.signal.aborted) return
      this.#set(imageGuid, { phase: 'scored', response })
      this.events.next({ about, imageGuid, response })
    } catch (error) {
      if (job.signal.aborted) return
      AppLogger.e(`Buck scoring failed for ${imageGuid}`, error)
      // A failed recalculation falls back to the old score, while a failed first scoring returns
      // to `idle`, from which it can be requested again.
      this.#set(imageGuid, previous ? { phase: 'scored', response: previous } : { phase: 'idle' })
      const needsSingleBuck = AppFailure.from(error).code === singleBuckCode
      this.events.next({ about: needsSingleBuck ? 'singleBuckNeeded' : 'failed', imageGuid })
    } finally {
      // Remove only this job: a newer one may have started for the same photo.
      if (this.#jobs.get(imageGuid) === job) this.#jobs.delete(imageGuid)
    }
  }

  /**
   * Loads quietly, without a `scoring` phase or events. `fetchScore` takes no signal, so an abort
   * only discards its result. The caller must check `#jobs` first, because the entry is set here
   * without looking.
   */
  async #fetch(item: GalleryItemModel): Promise<void> {
    const { imageGuid } = item
    const job = new AbortController()
    this.#jobs.set(imageGuid, job)
    try {
      const response = await this.scores.fetchScore(item)
      if (!job.signal.aborted) this.#set(imageGuid, { phase: 'scored', response })
    } catch (error) {
      if (job.signal.aborted) return
      AppLogger.e(`Failed to fetch buck score for ${imageGuid}`, error)
      this.#set(imageGuid, { phase: 'idle' })
    } finally {
      if (this.#jobs.get(imageGuid) === job) this.#jobs.delete(imageGuid)
    }
  }

  /**
   * Publishes a new map instead of changing the current one, so that a map handed out earlier
   * stays as it was.
   */
  #set(imageGuid: string, state: BuckScoringState): void {
    this.#states.next(new Map([...this.#states.value, [imageGuid, state]]))
  }
}

const mayRequest = ({ device }: GalleryItemModel): boolean => !device || hasPermission(device, 'buckScoringRequest')
