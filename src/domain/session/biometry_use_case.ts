import { BehaviorSubject } from 'rxjs'
import * as z from 'zod/mini'
import { AppLogger } from '../../diagnostics/app_logger'
import { commonTexts } from '../../kernel/common_texts'
import { inApp } from '../../kernel/scope'
import type { Value } from '../../kernel/state'
import { mediaTokenKey } from '../../media/media_token_use_case'
import { LockedKey, type LockRefusal, ScreenLock } from '../../platform/screen_lock'
import { SecureStore } from '../../platform/secure_store'
import { Choices, phoneChoice } from '../../storage/choices'
import { ClearCacheUseCase } from '../../storage/clear_cache_use_case'
import { OtherWindows } from './other_windows'
import { TokenStorageUseCase } from './token_storage_use_case'

const keyName = 'biometry'
const askedName = 'biometryRequestedKey'
const dayMs = 24 * 60 * 60 * 1000

/** Found out by trying: it had said otherwise. The next version may be able to. */
const browserWithoutKeys = phoneChoice('browser_without_keys', z.optional(z.string()), undefined)
const browser = (): string => globalThis.navigator?.userAgent ?? ''

export interface BiometryModel {
  readonly isOffered: boolean
  readonly isEnabled: boolean
}

/**
 * Lets finger, face or screen lock guard the start of the app. What the session needs is closed with a key that only they
 * give, so that nobody who opens the app without them gets anywhere.
 */
export class BiometryUseCase {
  static readonly provided = inApp(
    get =>
      new BiometryUseCase(
        get(ScreenLock),
        get(SecureStore),
        get(TokenStorageUseCase),
        get(Choices),
        get(OtherWindows),
        get(ClearCacheUseCase),
      ),
  )

  readonly #model = new BehaviorSubject<BiometryModel | undefined>(undefined)

  constructor(
    private readonly screenLock: Pick<ScreenLock, 'isOffered' | 'makeKey' | 'open'>,
    private readonly store: SecureStore,
    private readonly tokens: TokenStorageUseCase,
    private readonly choices: Choices,
    private readonly otherWindows: Pick<OtherWindows, 'tellUserChanged'>,
    private readonly clearCache: ClearCacheUseCase,
  ) {
    // Who only looks around while the app is locked still finds their session afterwards.
    clearCache.register('unlocking', async () => {
      if (!(await tokens.isLocked())) await this.reset()
    })
  }

  /** Undefined until it was first asked for. */
  get model(): Value<BiometryModel | undefined> {
    return this.#model
  }

  /** The user may have changed the phone's lock meanwhile. */
  async refresh(): Promise<BiometryModel> {
    const isEnabled = await this.tokens.isSealed()
    const isHopeless = this.choices.of(browserWithoutKeys).value === browser()
    const isOffered = isEnabled || (!isHopeless && (await this.screenLock.isOffered()))
    const model = { isOffered, isEnabled }
    this.#model.next(model)
    return model
  }

  /** Asks the user to pass the lock. To be called at their tap; who is just being signed in is waited for after that. */
  async turnOn(signedIn: Promise<unknown> = Promise.resolve()): Promise<'done' | LockRefusal> {
    const made = await this.screenLock.makeKey((await this.tokens.read('email')) ?? commonTexts.appName)
    if (typeof made === 'string') {
      AppLogger.i(`Unlocking is not switched on: ${made}`)
      if (made === 'missing') this.choices.set(browserWithoutKeys, browser())
      await this.refresh()
      return made
    }
    await signedIn
    await this.store.write(keyName, JSON.stringify(made.locked))
    await this.tokens.guardWith(made.key)
    await this.store.write(mediaTokenKey, undefined)
    this.clearCache.keepGuest()
    // They have the session open, and would write it down so.
    this.otherWindows.tellUserChanged()
    await this.refresh()
    return 'done'
  }

  async turnOff(): Promise<void> {
    await this.tokens.guardWith(undefined)
    await this.store.write(keyName, undefined)
    await this.refresh()
  }

  /** Whatever goes wrong, the session stays where it is, for another try. */
  async unlock(): Promise<'done' | 'refused'> {
    const stored = await this.store.read(keyName)
    const locked = stored === undefined ? undefined : z.safeParse(LockedKey, JSON.parse(stored)).data
    const key = locked && (await this.screenLock.open(locked))
    return key && typeof key !== 'string' && (await this.tokens.unlock(key)) ? 'done' : 'refused'
  }

  /** Who signs in with their password is asked anew whether they want it. */
  async reset(): Promise<void> {
    this.tokens.lock()
    if ((await this.store.read(keyName)) === undefined) return
    await Promise.all([this.store.write(askedName, undefined), this.store.write(keyName, undefined)])
    this.#model.next(undefined)
  }

  /** At most once a day. */
  async shouldOffer(): Promise<boolean> {
    const { isOffered, isEnabled } = await this.refresh()
    const askedAt = Date.parse((await this.store.read(askedName)) ?? '')
    return isOffered && !isEnabled && !(Date.now() - askedAt < dayMs)
  }

  async markAsAsked(): Promise<void> {
    await this.store.write(askedName, new Date().toISOString())
  }

  /** Whoever comes next hasn't been asked. */
  async forgetAsking(): Promise<void> {
    await this.store.write(askedName, undefined)
  }
}
