/** Phones of some years ago lack this, and every request relies on it. */
export function addMissingAbilities(): void {
  AbortSignal.any ??= signals => {
    const either = new AbortController()
    for (const signal of signals) {
      const abort = () => either.abort(signal.reason)
      if (signal.aborted) abort()
      else signal.addEventListener('abort', abort, { once: true, signal: either.signal })
    }
    return either.signal
  }
}
