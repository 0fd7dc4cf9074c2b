import { type DBSchema, type IDBPDatabase, openDB, wrap } from 'idb'
import { ResponseTimeLimit, waitWhileAppRuns } from './response_time_limit'

/** Runs `work` with an open database. */
type DatabaseRunner<T> = <Result>(work: (db: T) => Promise<Result>) => Promise<Result>

/**
 * An old phone may need many seconds to open a database while the app starts. Without its databases, the app wouldn't
 * know about the user's session and pending payments.
 */
const openingTimeoutMs = 15_000

/** For databases with a few small records, without which the user can't sign in, sign out or pay. */
const smallDatabaseLimits = { usualMs: 5000, afterSilenceMs: 300 }

interface Options {
  /** Whether each use is quick, so that it counts as failed if there is no response within seconds. */
  readonly isSmall?: boolean
}

/**
 * Shares one connection to a browser database. iPhones cut off connections while the app is in the background, often
 * without an event: the next access fails. `work` then runs once more with a new connection, so repeating it must be
 * safe, even if the first run was successful and only its result was lost. Rejects with the error of the second run, or
 * if the browser takes too long to open the database.
 */
export function reuseDatabaseConnection<T>(
  connect: () => Promise<T>,
  { isSmall = false }: Options = {},
): DatabaseRunner<T> {
  let shared: Connection<T> | undefined
  const limit = isSmall ? new ResponseTimeLimit(smallDatabaseLimits) : undefined
  const run = async <Result>(work: (db: T) => Promise<Result>, isRetry: boolean): Promise<Result> => {
    shared ??= startConnecting(connect)
    const connection = shared
    const drop = () => {
      // Another call may already have opened a new connection.
      if (shared === connection) shared = undefined
    }
    connection.opened.catch(drop)
    try {
      const db = await Promise.race([connection.opened, connection.openedInTime])
      if (!limit) return await work(db)
      const received = await limit.wait(work(db))
      if (received) return received.result
      // A new connection may respond.
      drop()
      throw new Error('The database does not respond')
    } catch (error) {
      if (!isConnectionError(error)) throw error
      drop()
      if (isRetry) throw error
      return run(work, true)
    }
  }
  return work => run(work, false)
}

/** A new connection doesn't help if the phone's storage is full. */
const isConnectionError = (error: unknown): boolean =>
  error instanceof DOMException && error.name !== 'QuotaExceededError'

interface Connection<T> {
  readonly opened: Promise<T>
  /**
   * Like `opened`, but rejects if the database doesn't open in time. If it opens later, the connection is used
   * nevertheless.
   */
  readonly openedInTime: Promise<T>
}

function startConnecting<T>(connect: () => Promise<T>): Connection<T> {
  // Some browsers throw an error at once if they refuse access. The `async` function turns it into a rejection.
  const opened = (async () => connect())()
  const openedInTime = new Promise<T>((resolve, reject) => {
    const end = new AbortController()
    void opened.then(resolve, reject).then(() => end.abort())
    void waitWhileAppRuns(openingTimeoutMs, end.signal).then(() => reject(new Error('The database does not open')))
  })
  return { opened, openedInTime }
}

/** Opens a browser database, and creates or upgrades it first if necessary. */
export async function openDatabase<Schema extends DBSchema>(
  name: string,
  version: number,
  upgrade: (db: IDBPDatabase<Schema>) => void,
): Promise<IDBPDatabase<Schema>> {
  const db = await openDB<Schema>(name, version, {
    upgrade,
    // Another window has a newer version of the app. It can only upgrade the database when this connection is closed.
    blocking: (_currentVersion, _newVersion, { target }) => {
      if (target instanceof IDBDatabase) target.close()
    },
  })
  // The promise of a failed request already rejects. Without this, its transaction would also cause an uncaught error.
  const ignoreTransactionError = ({ target }: Event) => {
    const transaction = target instanceof IDBRequest ? target.transaction : target
    if (transaction instanceof IDBTransaction) wrap(transaction).done.catch(() => {})
  }
  db.addEventListener('error', ignoreTransactionError)
  db.addEventListener('abort', ignoreTransactionError)
  return db
}
