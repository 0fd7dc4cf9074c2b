import type { OpenDBCallbacks } from 'idb'

/**
 * Shares one connection to a browser database. After a failed or lost connection, the next call opens a new one.
 * Rejects if the browser takes longer than `timeoutMs` to open it.
 */
export function reuseDatabaseConnection<T>(
  connect: (onLost: () => void) => Promise<T>,
  timeoutMs = 3000,
): () => Promise<T> {
  let shared: { readonly opening: Promise<T>; readonly limit: Promise<never> } | undefined
  const reset = () => {
    shared = undefined
  }
  return () => {
    if (!shared) {
      const opening = startConnecting(() => connect(reset))
      const limit = new Promise<never>((_, reject) => {
        const timer = setTimeout(() => reject(new Error('The database does not open')), timeoutMs)
        opening.then(
          () => clearTimeout(timer),
          () => {
            clearTimeout(timer)
            reset()
          },
        )
      })
      shared = { opening, limit }
    }
    return Promise.race([shared.opening, shared.limit])
  }
}

/** Some browsers throw an error at once if they refuse access. Returns a rejected promise then. */
function startConnecting<T>(connect: () => Promise<T>): Promise<T> {
  try {
    return connect()
  } catch (error) {
    return Promise.reject(error)
  }
}

/**
 * Returns options of `openDB` that call `onLost` when the connection is lost. Browsers sometimes close a connection,
 * for example when the phone is short of memory. The app closes it if another window has a newer version of the app:
 * otherwise, that window couldn't upgrade the database.
 */
export const detectLostConnection = (
  onLost: () => void,
): Pick<OpenDBCallbacks<unknown>, 'terminated' | 'blocking'> => ({
  terminated: onLost,
  blocking: (_currentVersion, _newVersion, { target }) => {
    if (target instanceof IDBDatabase) target.close()
    onLost()
  },
})
