const patienceMs = 3000

/**
 * One connection to a database of the browser for all who ask. One that failed or got lost is opened anew for the next
 * who asks. While the browser keeps it waiting asking fails after a while, so that nobody hangs with it.
 */
export function sharedConnection<T>(connect: (onLost: () => void) => Promise<T>): () => Promise<T> {
  let shared: { readonly opening: Promise<T>; readonly limit: Promise<never> } | undefined
  const forget = () => {
    shared = undefined
  }
  return () => {
    if (!shared) {
      const opening = connect(forget)
      const limit = new Promise<never>((_, reject) => {
        const timer = setTimeout(() => reject(new Error('The database does not open')), patienceMs)
        opening.then(
          () => clearTimeout(timer),
          () => {
            clearTimeout(timer)
            forget()
          },
        )
      })
      shared = { opening, limit }
    }
    return Promise.race([shared.opening, shared.limit])
  }
}
