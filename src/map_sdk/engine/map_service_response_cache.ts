interface Stored {
  readonly body: Blob
  readonly headers: Headers
}

/**
 * Cache of the map services' responses, used when the connection fails or hangs. The browser's own cache isn't
 * enough: it removes an outdated entry if the request that renews it is aborted.
 */
export class MapServiceResponseCache {
  /** The responses by URL. The oldest one is first, and is removed first when the cache is full. */
  readonly #stored = new Map<string, Stored>()
  #bytes = 0

  constructor(private readonly mostBytes: number) {}

  get(url: string): Response | undefined {
    const stored = this.#stored.get(url)
    return stored && new Response(stored.body, { headers: stored.headers })
  }

  add(url: string, body: Blob, headers: Headers): void {
    this.#remove(url)
    this.#stored.set(url, { body, headers })
    this.#bytes += body.size
    for (const oldest of this.#stored.keys()) {
      if (this.#bytes <= this.mostBytes) return
      this.#remove(oldest)
    }
  }

  #remove(url: string): void {
    this.#bytes -= this.#stored.get(url)?.body.size ?? 0
    this.#stored.delete(url)
  }
}
