import { BehaviorSubject } from 'rxjs'
import * as z from 'zod/mini'
import { AppLogger } from '../../diagnostics/app_logger'
import { getMillisecondsSince } from '../../kernel/clock'
import { commonTexts } from '../../kernel/common_texts'
import { type DependencyGetter, provideWhileAppIsOpen } from '../../kernel/scope'
import type { ObservableValue } from '../../kernel/state'
import { mediaTokenStorageKey } from '../../media/media_token_use_case'
import {
  type ScreenLockEncryptionKeyFailure,
  ScreenLockEncryptionKeyId,
  ScreenLockEncryptionKeyProvider,
} from '../../platform/screen_lock'
import { definePreferenceForAllUsers, PreferenceStore } from '../../storage/preference_store'
import { UserFolder } from '../../storage/user_folder'
import { CrossWindowSessionSync } from './cross_window_session_sync'
import { TokenStorageUseCase } from './token_storage_use_case'

const keyName = 'biometry'
const lastOfferName = 'biometryRequestedKey'
const dayMs = 24 * 60 * 60 * 1000

/**
 * User agent of a browser that claimed to support biometric unlocking, but failed to create a key. Unlocking isn't
 * offered in this browser until its next update.
 */
const browserWithoutKeys = definePreferenceForAllUsers('browser_without_keys', z.optional(z.string()), undefined)
const browser = (): string => globalThis.navigator?.userAgent ?? ''

/** A new encryption key of the phone's screen lock. */
type NewScreenLockKey = Exclude<Awaited<ReturnType<ScreenLockEncryptionKeyProvider['makeKey']>>, string>

/** `full`: the phone's storage is full, so the credentials can't be stored in their new form. */
type BiometryChangeResult = 'done' | 'full'

interface BiometryModel {
  readonly isOffered: boolean
  readonly isEnabled: boolean
}

const dependenciesOf = (get: DependencyGetter) => ({
  screenLock: get(ScreenLockEncryptionKeyProvider),
  userFolder: get(UserFolder),
  tokens: get(TokenStorageUseCase),
  preferences: get(PreferenceStore),
  otherWindows: get(CrossWindowSessionSync),
})

/**
 * Biometric unlocking of the app with fingerprint, face or screen lock. The stored credentials are encrypted with a key
 * that can only be read after unlocking.
 */
export class BiometryUseCase {
  static readonly provided = provideWhileAppIsOpen(get => new BiometryUseCase(dependenciesOf(get)))

  readonly #model = new BehaviorSubject<BiometryModel | undefined>(undefined)

  constructor(private readonly services: ReturnType<typeof dependenciesOf>) {
    services.userFolder.current.subscribe(() => this.#model.next(undefined))
  }

  /** Whether biometric unlocking is available and turned on. Undefined until the first `refresh`. */
  get model(): ObservableValue<BiometryModel | undefined> {
    return this.#model
  }

  /** Checks again what the phone supports: the user may have changed its screen lock. */
  async refresh(): Promise<BiometryModel> {
    const isEnabled = await this.services.tokens.isEncrypted()
    const isUnsupported = this.services.preferences.of(browserWithoutKeys).value === browser()
    const isOffered = isEnabled || (!isUnsupported && (await this.services.screenLock.isOffered()))
    const model = { isOffered, isEnabled }
    this.#model.next(model)
    return model
  }

  /**
   * Asks the user for their fingerprint, face or PIN, then encrypts the credentials. Call this directly in a tap
   * handler. If a sign-in is still in progress, pass its promise: the credentials are encrypted afterwards.
   */
  async turnOn(
    signedIn: Promise<unknown> = Promise.resolve(),
  ): Promise<BiometryChangeResult | ScreenLockEncryptionKeyFailure> {
    const created = await this.services.screenLock.makeKey(
      (await this.services.tokens.read('email')) ?? commonTexts.appName,
    )
    if (typeof created === 'string') {
      AppLogger.i(`Failed to turn on biometric unlocking: ${created}`)
      if (created === 'missing') this.services.preferences.set(browserWithoutKeys, browser())
      await this.refresh()
      return created
    }
    await signedIn
    const { userFolder } = this.services
    const wasRemembered = userFolder.isRemembered
    // From now on, the session of a guest is stored, too.
    const isStored = (await userFolder.remember(true)) && (await this.#encryptSession(created))
    if (!isStored) {
      if (!wasRemembered) await userFolder.remember(false)
      return 'full'
    }
    await this.#texts?.write(mediaTokenStorageKey, undefined)
    // Reload the app's other windows, which would otherwise store the credentials unencrypted.
    this.services.otherWindows.notifyUserChanged()
    await this.refresh()
    return 'done'
  }

  async turnOff(): Promise<BiometryChangeResult> {
    if (!(await this.services.tokens.encryptWith(undefined))) return 'full'
    await this.#texts?.write(keyName, undefined)
    // Reload the app's other windows, which would otherwise encrypt renewed tokens with the deleted key.
    this.services.otherWindows.notifyUserChanged()
    await this.refresh()
    return 'done'
  }

  /** Decrypts the stored credentials with the phone's screen lock. If that fails, the user can try again. */
  async unlock(): Promise<'done' | 'refused'> {
    const stored = await this.#texts?.read(keyName)
    const locked = stored === undefined ? undefined : z.safeParse(ScreenLockEncryptionKeyId, JSON.parse(stored)).data
    const key = locked && (await this.services.screenLock.open(locked))
    return key && typeof key !== 'string' && (await this.services.tokens.unlock(key)) ? 'done' : 'refused'
  }

  /** Turns biometric unlocking off. It's offered again when the user signs in with their password. */
  async reset(): Promise<void> {
    this.services.tokens.lock()
    const texts = this.#texts
    if ((await texts?.read(keyName)) === undefined) return
    await Promise.all([this.services.userFolder.writeKept(lastOfferName, undefined), texts?.write(keyName, undefined)])
    this.#model.next(undefined)
  }

  /** Whether to offer biometric unlocking now, at most once a day. */
  async shouldOffer(): Promise<boolean> {
    const { isOffered, isEnabled } = await this.refresh()
    const askedAt = Date.parse((await this.services.userFolder.readKept(lastOfferName)) ?? '')
    return isOffered && !isEnabled && !(getMillisecondsSince(askedAt) < dayMs)
  }

  async markAsAsked(): Promise<void> {
    await this.services.userFolder.writeKept(lastOfferName, new Date().toISOString())
  }

  /** Resolves to false and changes nothing if the phone can't store the session in its new form. */
  async #encryptSession({ locked, key }: NewScreenLockKey): Promise<boolean> {
    const texts = this.#texts
    if (!(await texts?.write(keyName, JSON.stringify(locked)))) return false
    if (await this.services.tokens.encryptWith(key)) return true
    await texts?.write(keyName, undefined)
    return false
  }

  get #texts() {
    return this.services.userFolder.current.value?.secureStore
  }
}
