import * as z from 'zod/mini'
import { inApp } from '../kernel/scope'
import { fromBase64, keyFrom, toBase64 } from './sealed_text'

/** What the phone finds a key by. There is nothing secret in it. */
export const LockedKey = z.object({ credentialId: z.string(), salt: z.string() })
export type LockedKey = z.infer<typeof LockedKey>

/**
 * - `refused`: cancelled, not answered, or the phone doesn't know the key any more: browsers don't tell them apart
 * - `missing`: this phone's lock gives no keys
 */
export type LockRefusal = 'refused' | 'missing'

const asking = { userVerification: 'required', timeout: 60_000 } as const
const random = (length: number) => crypto.getRandomValues(new Uint8Array(length))

/** What opens the phone: a finger, a face, or its code. It gives a key to who passes it, and nobody else gets to it. */
export class ScreenLock {
  static readonly provided = inApp(() => new ScreenLock())

  /** As far as the browser tells beforehand. */
  async isOffered(): Promise<boolean> {
    // Keys belong to the name of a host.
    if (!globalThis.isSecureContext || /^[\d.]+$|^\[/.test(location.hostname)) return false
    try {
      return (await globalThis.PublicKeyCredential?.isUserVerifyingPlatformAuthenticatorAvailable()) === true
    } catch {
      return false
    }
  }

  /** Asks the user to pass the lock, and makes a new key. */
  async makeKey(userName: string): Promise<{ readonly locked: LockedKey; readonly key: CryptoKey } | LockRefusal> {
    const salt = random(32)
    try {
      const made = await navigator.credentials.create({
        publicKey: {
          rp: { name: 'Quarrow Cam' },
          user: { id: random(16), name: userName, displayName: userName },
          challenge: random(32),
          pubKeyCredParams: [-7, -257].map(alg => ({ type: 'public-key', alg })),
          authenticatorSelection: {
            authenticatorAttachment: 'platform',
            residentKey: 'required',
            userVerification: asking.userVerification,
          },
          timeout: asking.timeout,
          extensions: { prf: { eval: { first: salt } } },
        },
      })
      if (!(made instanceof PublicKeyCredential)) return 'refused'
      // Only this answer tells whether the lock gives secrets: the browser's list of abilities says yes too often.
      const { prf } = made.getClientExtensionResults()
      if (!prf?.enabled) return 'missing'
      const locked = { credentialId: toBase64(new Uint8Array(made.rawId)), salt: toBase64(salt) }
      const key = prf.results ? await keyFrom(prf.results.first) : await this.open(locked)
      return typeof key === 'string' ? key : { locked, key }
    } catch (error) {
      return refusalOf(error)
    }
  }

  /** Asks the user to pass the lock, and gives the key that was made then. */
  async open({ credentialId, salt }: LockedKey): Promise<CryptoKey | LockRefusal> {
    try {
      const passed = await navigator.credentials.get({
        publicKey: {
          ...asking,
          challenge: random(32),
          allowCredentials: [{ type: 'public-key', id: fromBase64(credentialId), transports: ['internal'] }],
          extensions: { prf: { eval: { first: fromBase64(salt) } } },
        },
      })
      const secret =
        passed instanceof PublicKeyCredential ? passed.getClientExtensionResults().prf?.results?.first : undefined
      return secret ? await keyFrom(secret) : 'missing'
    } catch (error) {
      return refusalOf(error)
    }
  }
}

function refusalOf(error: unknown): LockRefusal {
  const { name } = error as DOMException
  return name === 'NotSupportedError' || name === 'SecurityError' ? 'missing' : 'refused'
}
