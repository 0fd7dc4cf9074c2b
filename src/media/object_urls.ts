import { inApp } from '../kernel/scope'
import { ClearCacheUseCase } from '../storage/clear_cache_use_case'
import { AddressMaker } from './address_maker'

interface Shown {
  readonly url: string
  readonly bytes: number
  users: number
}

/** Small ones by the hundred, or a few large ones. */
const mostUnusedBytes = 24 * 1024 * 1024

/**
 * The addresses under which pictures are shown. One that nobody shows any more stays for a while, so that scrolling
 * back shows it at once; then it is released, and the memory behind it with it.
 */
export class ObjectUrls {
  static readonly provided = inApp(get => {
    const urls = new ObjectUrls(get(AddressMaker))
    get(ClearCacheUseCase).register('shown pictures', () => urls.clear())
    return urls
  })

  readonly #shown = new Map<string, Shown>()
  /** The one that nobody has shown for the longest time comes first. */
  readonly #unused = new Set<string>()
  #unusedBytes = 0

  constructor(private readonly addresses: Pick<AddressMaker, 'make' | 'drop'>) {}

  /** Whether it can be shown at once. */
  has(key: string): boolean {
    return this.#shown.has(key)
  }

  /** The picture's address if there is one; to be given back with `release`. */
  attach(key: string): string | undefined {
    const known = this.#shown.get(key)
    if (!known) return undefined
    known.users++
    if (this.#unused.delete(key)) this.#unusedBytes -= known.bytes
    return known.url
  }

  /** The same for a picture that has just come. */
  async add(key: string, picture: Blob): Promise<string> {
    const known = this.attach(key)
    if (known) return known
    const url = await this.addresses.make(picture)
    const other = this.attach(key)
    if (other) this.addresses.drop(url)
    else this.#shown.set(key, { url, bytes: picture.size, users: 1 })
    return other ?? url
  }

  release(key: string): void {
    const known = this.#shown.get(key)
    if (!known) return
    known.users--
    if (known.users > 0) return
    this.#unused.add(key)
    this.#unusedBytes += known.bytes
    for (const oldest of this.#unused) {
      if (this.#unusedBytes <= mostUnusedBytes) break
      this.#drop(oldest)
    }
  }

  /** One that can't be drawn: who asks for it next gets another. */
  forget(key: string): void {
    this.#drop(key)
  }

  /** Also those that a page on its way out still shows: once painted, a picture doesn't need its address. */
  clear(): void {
    for (const key of [...this.#shown.keys()]) this.#drop(key)
  }

  #drop(key: string): void {
    const known = this.#shown.get(key)
    if (!known) return
    this.addresses.drop(known.url)
    this.#shown.delete(key)
    if (this.#unused.delete(key)) this.#unusedBytes -= known.bytes
  }
}
