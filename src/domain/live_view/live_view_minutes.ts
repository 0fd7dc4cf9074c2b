/*
 * Picks the low minutes warning that is due for a camera and remembers in the key-value store
 * which ones were shown. There is one record per camera, with a flag for each combination of
 * warning and moment. `dueWarning` only reads, so the caller has to report a displayed warning
 * with `markShown`. `checkAndReset` clears the flags once the remaining time has grown.
 */
import * as z from 'zod/mini'
import { AppLogger } from '../../diagnostics/app_logger'
import { provideWhileSignedIn } from '../../kernel/scope'
import type { LowMinutesPopupType } from '../../models/camera/live_view_button_state'
import { createSchemaWithFallback, roundedDownNumberSchema } from '../../models/json_schemas'
import { DbProvider } from '../../storage/db_provider'
import { KeyValueStore } from '../../storage/key_value_store'

/**
 * A missing or malformed flag counts as not shown, so a damaged record repeats a warning instead
 * of hiding it.
 */
const flag = createSchemaWithFallback(z.boolean(), false)

/** The warnings about remaining live view minutes that were shown for a camera, before or after a live view. */
const LiveViewRenewMinutesDialogModel = z.object({
  cameraId: createSchemaWithFallback(z.string(), ''),
  fiveMinutesDialogShowedBefore: flag,
  fiveMinutesDialogShowedAfter: flag,
  tenMinutesDialogShowedBefore: flag,
  tenMinutesDialogShowedAfter: flag,
  secondsRemaining: createSchemaWithFallback(roundedDownNumberSchema, 0),
})
type LiveViewRenewMinutesDialogModel = z.infer<typeof LiveViewRenewMinutesDialogModel>

class RenewMinutesDbProvider extends DbProvider<LiveViewRenewMinutesDialogModel> {
  constructor(keyValueStore: KeyValueStore) {
    super(keyValueStore, 'LiveViewMinutesDialogDB', LiveViewRenewMinutesDialogModel)
  }

  put(record: LiveViewRenewMinutesDialogModel): Promise<boolean> {
    // The camera ID is the key, so a new record replaces the camera's previous one.
    return this.keyValueStore.put(this.box, record.cameraId, record)
  }
}

export type BeforeOrAfterLiveView = 'before' | 'after'

/**
 * Builds a field name of the record: 'fiveMinutes' and 'before' give
 * `fiveMinutesDialogShowedBefore`. The schema's fields have to keep this pattern.
 */
const flagOf = (type: LowMinutesPopupType, when: BeforeOrAfterLiveView) =>
  `${type}DialogShowed${when === 'before' ? 'Before' : 'After'}` as const

/**
 * Decides when to warn that a camera's live view minutes are running out. Each warning is shown once, and again only
 * after the number of minutes has increased.
 */
export class LiveViewLowMinutesUseCase {
  static readonly provided = provideWhileSignedIn(get => new LiveViewLowMinutesUseCase(get(KeyValueStore)))

  readonly #records: RenewMinutesDbProvider

  constructor(keyValueStore: KeyValueStore) {
    this.#records = new RenewMinutesDbProvider(keyValueStore)
  }

  async dueWarning(
    cameraId: string,
    when: BeforeOrAfterLiveView,
    secondsRemaining: number,
  ): Promise<LowMinutesPopupType | undefined> {
    if (secondsRemaining > 600) return undefined
    // Both limits belong to the lower range: 600 seconds give 'tenMinutes' and 300 give
    // 'fiveMinutes'. The flags are separate, so a ten minute warning shown at 450 seconds doesn't
    // hide the later five minute one.
    const type = secondsRemaining > 300 ? 'tenMinutes' : 'fiveMinutes'
    const record = await this.#recordOf(cameraId)
    // If there is no record, or it can't be read, the warning is due.
    return record?.[flagOf(type, when)] ? undefined : type
  }

  async markShown(
    cameraId: string,
    type: LowMinutesPopupType,
    when: BeforeOrAfterLiveView,
    secondsRemaining: number,
  ): Promise<void> {
    // Starting from the previous record keeps the flags of the other warnings. The new number of
    // seconds becomes the mark that `checkAndReset` compares with.
    const previous = (await this.#recordOf(cameraId)) ?? withoutWarnings(cameraId, secondsRemaining)
    await this.#records.put({ ...previous, secondsRemaining, [flagOf(type, when)]: true })
  }

  /** Lets the app warn again if more live view minutes are left than at the last warning. */
  async checkAndReset(cameraId: string, secondsRemaining: number): Promise<void> {
    const record = await this.#recordOf(cameraId)
    // The comparison is with the time left at the last shown warning, not at the last check. After
    // a warning at 450 seconds, 440 or 450 changes nothing, while 9000 clears all four flags.
    if (record && record.secondsRemaining < secondsRemaining)
      await this.#records.put(withoutWarnings(cameraId, secondsRemaining))
  }

  async #recordOf(cameraId: string): Promise<LiveViewRenewMinutesDialogModel | undefined> {
    try {
      return await this.#records.getById(cameraId)
    } catch (error) {
      AppLogger.d(`Failed to read which live view warnings were shown: ${error}`)
      return undefined
    }
  }
}

const withoutWarnings = (cameraId: string, secondsRemaining: number): LiveViewRenewMinutesDialogModel => ({
  cameraId,
  fiveMinutesDialogShowedBefore: false,
  fiveMinutesDialogShowedAfter: false,
  tenMinutesDialogShowedBefore: false,
  tenMinutesDialogShowedAfter: false,
  secondsRemaining,
})
