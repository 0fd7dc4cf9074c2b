import * as z from 'zod/mini'
import { provideWhileAppIsOpen } from '../kernel/scope'
import { decodeBase64ToBytes, deriveEncryptionKey, encodeBase64 } from './text_encryption'

/** Identifies a key of the phone's screen lock. Not secret. */
export const ScreenLockEncryptionKeyId = z.object({ credentialId: z.string(), salt: z.string() })
export type ScreenLockEncryptionKeyId = z.infer<typeof ScreenLockEncryptionKeyId>

/**
 * Why the phone's screen lock hasn't provided an encryption key:
 * - `refused`: the user has canceled, the time ran out, or the key no longer exists; browsers don't distinguish these
 * - `missing`: the screen lock of this phone can't provide keys
 */
export type ScreenLockEncryptionKeyFailure = 'refused' | 'missing'

const unlockOptions = { userVerification: 'required', timeout: 60_000 } as const
const random = (length: number) => crypto.getRandomValues(new Uint8Array(length))

/**
 * The phone's screen lock: fingerprint, face or PIN. Provides an encryption key that can only be read after unlocking.
 */
export class ScreenLockEncryptionKeyProvider {
  static readonly provided = provideWhileAppIsOpen(() => new ScreenLockEncryptionKeyProvider())

  /**
   * Whether the phone seems to support keys that are protected by the screen lock. `makeKey` may still fail with
   * `missing`.
   */
  async isOffered(): Promise<boolean> {
    // WebAuthn keys belong to a domain name and don't work with an IP address.
    if (!globalThis.isSecureContext || /^[\d.]+$|^\[/.test(location.hostname)) return false
    try {
      return (await globalThis.PublicKeyCredential?.isUserVerifyingPlatformAuthenticatorAvailable()) === true
    } catch {
      return false
    }
  }

  /** Asks the user for their fingerprint, face or PIN, and creates a new key. */
  async makeKey(
    userName: string,
  ): Promise<{ readonly locked: ScreenLockEncryptionKeyId; readonly key: CryptoKey } | ScreenLockEncryptionKeyFailure> {
    const salt = random(32)
    try {
      const credential = await navigator.credentials.create({
        publicKey: {
          rp: { name: 'Quarrow Cam' },
          user: { id: random(16), name: userName, displayName: userName },
          challenge: random(32),
          pubKeyCredParams: [-7, -257].map(alg => ({ type: 'public-key', alg })),
          authenticatorSelection: {
            authenticatorAttachment: 'platform',
            residentKey: 'required',
            userVerification: unlockOptions.userVerification,
          },
          timeout: unlockOptions.timeout,
          extensions: { prf: { eval: { first: salt } } },
        },
      })
      if (!(credential instanceof PublicKeyCredential)) return 'refused'
      // The key requires the WebAuthn extension `prf`. Only this result tells whether the phone's screen lock
      // supports it.
      const { prf } = credential.getClientExtensionResults()
      if (!prf?.enabled) return 'missing'
      const locked = { credentialId: encodeBase64(new Uint8Array(credential.rawId)), salt: encodeBase64(salt) }
      const key = prf.results ? await deriveEncryptionKey(prf.results.first) : await this.open(locked)
      return typeof key === 'string' ? key : { locked, key }
    } catch (error) {
      return refusalOf(error)
    }
  }

  /** Asks the user to unlock and returns the key that `makeKey` created. */
  async open({ credentialId, salt }: ScreenLockEncryptionKeyId): Promise<CryptoKey | ScreenLockEncryptionKeyFailure> {
    try {
      const assertion = await navigator.credentials.get({
        publicKey: {
          ...unlockOptions,
          challenge: random(32),
          allowCredentials: [{ type: 'public-key', id: decodeBase64ToBytes(credentialId), transports: ['internal'] }],
          extensions: { prf: { eval: { first: decodeBase64ToBytes(salt) } } },
        },
      })
      const secret =
        assertion instanceof PublicKeyCredential ? assertion.getClientExtensionResults().prf?.results?.first : undefined
      return secret ? await deriveEncryptionKey(secret) : 'missing'
    } catch (error) {
      return refusalOf(error)
    }
  }
}

function refusalOf(error: unknown): ScreenLockEncryptionKeyFailure {
  const { name } = error as DOMException
  return name === 'NotSupportedError' || name === 'SecurityError' ? 'missing' : 'refused'
}
