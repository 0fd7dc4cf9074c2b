import { hash, randomUUID } from 'node:crypto'
import { Refusal } from './family'

type Kind = 'access' | 'refresh' | 'media'

interface Token {
  readonly kind: Kind
  readonly email: string
  readonly expiresAt: number
}

const hourMs = 3_600_000

/** Who is signed in. Tokens run out, die when they are exchanged, and can be ended or revoked by hand. */
export class Sessions {
  #tokens = new Map<string, Token>()
  #revoked = new Set<string>()
  #linkKey = randomUUID()
  lifetimeMs = { access: hourMs, media: hourMs, link: hourMs }

  open(email: string) {
    const expiredUnixTime = Date.now() + this.lifetimeMs.access
    const accessToken = this.#issue({ kind: 'access', email, expiresAt: expiredUnixTime })
    const refreshToken = this.#issue({ kind: 'refresh', email, expiresAt: Number.POSITIVE_INFINITY })
    return { accessToken, refreshToken, expiredUnixTime }
  }

  openMedia(email: string) {
    const expiredUnixTime = Date.now() + this.lifetimeMs.media
    return { accessToken: this.#issue({ kind: 'media', email, expiresAt: expiredUnixTime }), expiredUnixTime }
  }

  /** The e-mail of the user who holds a valid token. */
  holderOf(token: string, kind: Kind = 'access'): string {
    if (this.#revoked.has(token)) throw new Refusal(403, 'SessionRevoked')
    const known = this.#tokens.get(token)
    if (known?.kind !== kind || known.expiresAt <= Date.now()) throw new Refusal(401, 'Unauthorized')
    return known.email
  }

  renew(refreshToken: string) {
    const email = this.holderOf(refreshToken, 'refresh')
    this.#tokens.delete(refreshToken)
    return { ...this.open(email), email }
  }

  /** Signs a media path, so that it opens without a token until the link runs out. */
  sign(path: string): string {
    const expiresAt = Date.now() + this.lifetimeMs.link
    return `Expires=${expiresAt}&Signature=${this.#signature(path, expiresAt)}&Key-Pair-Id=LOCALCLOUD`
  }

  isSigned(path: string, query: URLSearchParams): boolean {
    const expiresAt = Number(query.get('Expires'))
    return expiresAt > Date.now() && query.get('Signature') === this.#signature(path, expiresAt)
  }

  /** As if time had passed: what was given out so far has run out. */
  expire(what: string): void {
    if (what === 'link') this.#linkKey = randomUUID()
    for (const [token, { kind }] of this.#tokens) if (kind === what) this.#tokens.delete(token)
  }

  /** Nobody is signed in with this address any more. */
  end(email: string): void {
    for (const [token, known] of this.#tokens) if (known.email === email) this.#tokens.delete(token)
  }

  /** The cloud forbids every session there is. */
  revoke(): void {
    for (const token of this.#tokens.keys()) this.#revoked.add(token)
  }

  reset(): void {
    this.#tokens.clear()
    this.#revoked.clear()
    this.lifetimeMs = { access: hourMs, media: hourMs, link: hourMs }
  }

  #issue(token: Token): string {
    const text = randomUUID()
    this.#tokens.set(text, token)
    return text
  }

  #signature(path: string, expiresAt: number): string {
    return hash('sha1', `${this.#linkKey} ${path} ${expiresAt}`, 'base64url')
  }
}
