import { hash, randomUUID } from 'node:crypto'
import { Refusal } from './family'

type Kind = 'access' | 'refresh' | 'media'

interface Token {
  readonly kind: Kind
  readonly email: string
  readonly expiresAt: number
}

const hourMs = 3_600_000

/** The tokens of signed-in users. They expire, refresh tokens work only once, and tests can expire or revoke them. */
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

  /** Returns the email address of a token's user. Throws a `Refusal` if the token isn't valid. */
  holderOf(token: string, kind: Kind = 'access'): string {
    if (this.#revoked.has(token)) throw new Refusal(403, 'SessionRevoked')
    const session = this.#tokens.get(token)
    if (session?.kind !== kind || session.expiresAt <= Date.now()) throw new Refusal(401)
    return session.email
  }

  renew(refreshToken: string) {
    const email = this.holderOf(refreshToken, 'refresh')
    this.#tokens.delete(refreshToken)
    return { ...this.open(email), email }
  }

  /** Returns query parameters with which a file can be loaded without a token until they expire. */
  sign(path: string): string {
    const expiresAt = Date.now() + this.lifetimeMs.link
    return `Expires=${expiresAt}&Signature=${this.#signature(path, expiresAt)}&Key-Pair-Id=LOCALCLOUD`
  }

  isSigned(path: string, query: URLSearchParams): boolean {
    const expiresAt = Number(query.get('Expires'))
    return expiresAt > Date.now() && query.get('Signature') === this.#signature(path, expiresAt)
  }

  /** Expires all current tokens of one kind: "access", "refresh" or "media". With "link", expires all signed links. */
  expire(what: string): void {
    if (what === 'link') this.#linkKey = randomUUID()
    for (const [token, { kind }] of this.#tokens) if (kind === what) this.#tokens.delete(token)
  }

  end(email: string): void {
    for (const [token, session] of this.#tokens) if (session.email === email) this.#tokens.delete(token)
  }

  /** Revokes all current tokens: requests with them are forbidden. */
  revoke(): void {
    for (const token of this.#tokens.keys()) this.#revoked.add(token)
  }

  reset(): void {
    this.#tokens.clear()
    this.#revoked.clear()
    this.lifetimeMs = { access: hourMs, media: hourMs, link: hourMs }
  }

  #issue(token: Token): string {
    const id = randomUUID()
    this.#tokens.set(id, token)
    return id
  }

  #signature(path: string, expiresAt: number): string {
    return hash('sha1', `${this.#linkKey} ${path} ${expiresAt}`, 'base64url')
  }
}
