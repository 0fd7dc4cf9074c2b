import { inApp } from '../kernel/scope'
import { ClearCacheUseCase } from '../storage/clear_cache_use_case'

interface Shown {
  readonly url: string
  users: number
}

const mostUnused = 200

/**
 * The addresses under which pictures are shown. One that nobody shows any more stays for a while, so that scrolling
 * back shows it at once; then it is released, and the memory behind it with it.
 */
export class ObjectUrls {
  static readonly provided = inApp(get => {
    const urls = new ObjectUrls()
    get(ClearCacheUseCase).register('shown pictures', () => urls.clear())
    return urls
  })

  readonly #shown = new Map<string, Shown>()
  readonly #unused = new Set<string>()

  /** The picture's address if there is one; to be given back with `release`. */
  attach(key: string): string | undefined {
    const known = this.#shown.get(key)
    if (!known) return undefined
    known.users++
    this.#unused.delete(key)
    return known.url
  }

  add(key: string, picture: Blob): string {
    const known = this.attach(key)
    if (known) return known
    const url = URL.createObjectURL(picture)
    this.#shown.set(key, { url, users: 1 })
    return url
  }

  release(key: string): void {
    const known = this.#shown.get(key)
    if (!known) return
    known.users--
    if (known.users > 0) return
    this.#unused.add(key)
    if (this.#unused.size > mostUnused) this.#drop(this.#unused.values().next().value)
  }

  /** Also those that a page on its way out still shows: once painted, a picture doesn't need its address. */
  clear(): void {
    for (const key of [...this.#shown.keys()]) this.#drop(key)
  }

  #drop(key: string | undefined): void {
    const known = key === undefined ? undefined : this.#shown.get(key)
    if (!known || key === undefined) return
    URL.revokeObjectURL(known.url)
    this.#shown.delete(key)
    this.#unused.delete(key)
  }
}
