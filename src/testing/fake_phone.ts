import { AsyncLocalStorage, AsyncResource } from 'node:async_hooks'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { vi } from 'vitest'

/**
 * A fault of the phone's storage, in all places whose names begin with `place`, such as `database secure` or `cache`.
 * - `full`: writes fail. Deletions work, and make room for new data.
 * - `refused`: every access fails
 * - `silent`: the browser doesn't respond until the fault ends
 */
export interface StorageFault {
  readonly kind: 'full' | 'refused' | 'silent'
  readonly place: string
}

/** The private parts of `fake-indexeddb` that this simulation changes. */
interface FakeTransaction extends IDBTransaction {
  readonly _rollbackLog: (() => void)[]
  _state: string
  _started: boolean
  _start(): void
  _execRequestAsync(request: { source: IDBObjectStore; operation: () => never }): IDBRequest<IDBValidKey>
}
interface FakeDatabase {
  connections: IDBDatabase[]
  readonly transactions: FakeTransaction[]
  readonly rawObjectStores: ReadonlyMap<string, { readonly records: { values(): Iterable<object> } }>
}
interface FakeDatabases extends IDBFactory {
  readonly _databases: ReadonlyMap<string, FakeDatabase>
  readonly _connectionQueues: Map<string, Promise<unknown>>
}

/** The run of the app that the current code belongs to. All work that it starts has the same number. */
const runOfCaller = new AsyncLocalStorage<number>()
let currentRun = 0
const isRunEnded = () => (runOfCaller.getStore() ?? currentRun) !== currentRun
/** A new promise each time: a shared one would keep everything that waits for it in memory. */
const never = () => new Promise<never>(() => {})
const createFullError = () => new DOMException('The storage is full', 'QuotaExceededError')

/**
 * Simulates a phone whose browser runs the app: databases, caches, `localStorage`, locks, encryption and time. The phone
 * can end the app at any moment. From then on, nothing that this run of the app still does reaches the phone.
 *
 * Time only passes while the app waits for it, so timeouts of many seconds take no time in a test.
 */
export class FakePhone {
  /** How often `localStorage` has reached the disk. */
  flushes = 0
  #fault: StorageFault | undefined
  #onFaultEnd: (() => void)[] = []
  #capacity = Number.POSITIVE_INFINITY
  #isFull = false
  #accesses = 0
  #accessesLeft = Number.POSITIVE_INFINITY
  #hasEndedApp = false
  #flushedAt = 0
  #localStorageOnDisk: Readonly<Record<string, string>> = {}
  readonly #localStorage: Record<string, string> = Object.create({
    getItem: (key: string) => this.#localStorage[key] ?? null,
    setItem: (key: string, text: string) => isRunEnded() || Object.assign(this.#localStorage, { [key]: text }),
    removeItem: (key: string) => isRunEnded() || delete this.#localStorage[key],
  })
  readonly #databases = new IDBFactory() as FakeDatabases
  readonly #caches = new Map<string, Map<string, string>>()
  #locks: { readonly name: string; readonly mode: LockMode }[] = []
  readonly #restore: (() => void)[] = []

  constructor() {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date', 'performance'] })
    this.#replace(globalThis, 'setTimeout', original =>
      Object.assign((work: () => void, ms: number) => {
        return original(
          AsyncResource.bind(() => void (isRunEnded() || work())),
          ms,
        )
      }, original),
    )
    const navigator = { language: 'en-US', onLine: true, userAgent: 'phone', locks: this.#createLocks() }
    const page = { document: { querySelector: () => null }, getComputedStyle: () => ({ fontSize: '16px' }) }
    const storage = { localStorage: this.#localStorage, indexedDB: this.#databases, caches: this.#createCaches() }
    const all = { ...page, ...storage, navigator, crypto: createTransparentCrypto(), BroadcastChannel: undefined }
    for (const [name, value] of Object.entries(all)) vi.stubGlobal(name, value)
    this.#addFaultsToDatabases()
  }

  dispose(): void {
    this.endApp()
    for (const restore of this.#restore.reverse()) restore()
    vi.unstubAllGlobals()
    vi.useRealTimers()
  }

  /** Lets the app do something. `ended`: the phone has ended the app. `late`: the work takes longer than `limitMs`. */
  async perform<T>(work: () => Promise<T>, limitMs: number): Promise<{ readonly result: T } | 'ended' | 'late'> {
    const run = currentRun
    await this.#waitUntilIdle()
    // Earlier work of the app may have reached the limit of `endAppAfter`.
    if (run !== currentRun) return 'ended'
    // The previous run of the app may have opened a database just when it ended.
    if (this.#hasEndedApp) this.#closeDatabases()
    this.#hasEndedApp = false
    const endsAt = Date.now() + limitMs
    let outcome: { readonly result: T } | { readonly error: unknown } | undefined
    runOfCaller.run(run, work).then(
      result => (outcome = { result }),
      error => (outcome = { error }),
    )
    for (;;) {
      await this.#waitUntilIdle()
      if (run !== currentRun) return 'ended'
      if (outcome && 'error' in outcome) throw outcome.error
      if (outcome) return outcome
      if (Date.now() > endsAt || vi.getTimerCount() === 0) return 'late'
      vi.advanceTimersToNextTimer()
      if (Date.now() - this.#flushedAt > 60_000) this.flush()
    }
  }

  /** Ends the app without warning. Changes of `localStorage` that haven't reached the disk are lost. */
  endApp(): void {
    currentRun++
    this.#hasEndedApp = true
    this.endAppAfter(Number.POSITIVE_INFINITY)
    this.#locks = []
    for (const key of Object.keys(this.#localStorage)) delete this.#localStorage[key]
    Object.assign(this.#localStorage, this.#localStorageOnDisk)
    this.#closeDatabases()
  }

  /** Ends the app when it has accessed storage or server this many times. */
  endAppAfter(accesses: number): void {
    this.#accessesLeft = accesses
  }

  /** Writes `localStorage` to the disk. Browsers do this up to a minute late. */
  flush(): void {
    this.flushes++
    this.#flushedAt = Date.now()
    this.#localStorageOnDisk = { ...this.#localStorage }
  }

  get fault(): StorageFault | undefined {
    return this.#fault
  }

  set fault(fault: StorageFault | undefined) {
    this.#fault = fault
    this.#capacity = fault?.kind === 'full' ? this.#countRecords() : Number.POSITIVE_INFINITY
    for (const resume of this.#onFaultEnd.splice(0)) resume()
  }

  /** Returns everything that is stored on the phone, as one text for each place. */
  readStorage(): ReadonlyMap<string, string> {
    const places = new Map([['localStorage', JSON.stringify(this.#localStorage)]])
    for (const [name, texts] of this.#caches) places.set(`cache ${name}`, JSON.stringify([...texts]))
    for (const [name, database] of this.#databases._databases)
      places.set(`database ${name}`, JSON.stringify(recordsOf(database), decodeBytes))
    return places
  }

  /** The app calls this before each access to storage or server. Never resolves if the phone has ended the app. */
  async access(place: string): Promise<void> {
    this.#startAccess(place)
    if (isRunEnded()) await never()
    await this.#waitForResponse(place)
  }

  #startAccess(place: string): void {
    this.#accesses++
    if (!isRunEnded() && this.#accessesLeft-- <= 0) this.endApp()
    this.#isFull = this.#countRecords() >= this.#capacity
    if (this.#has('refused', place)) throw new DOMException('The connection was lost', 'InvalidStateError')
  }

  async #waitForResponse(place: string): Promise<void> {
    while (this.#has('silent', place)) await new Promise<void>(resolve => this.#onFaultEnd.push(resolve))
    if (isRunEnded()) await never()
  }

  #has(kind: StorageFault['kind'], place: string): boolean {
    return this.#fault?.kind === kind && place.startsWith(this.#fault.place) && /^(database|cache)/.test(place)
  }

  #countRecords(): number {
    const sizes = [...this.#databases._databases.values()].map(database => recordsOf(database).length)
    return [...sizes, ...[...this.#caches.values()].map(({ size }) => size)].reduce((sum, size) => sum + size, 0)
  }

  /** The simulated storage needs some turns of the event loop for each access, but no time. */
  async #waitUntilIdle(): Promise<void> {
    for (let idleTurns = 0, seen = this.#accesses; idleTurns < 12; idleTurns++) {
      await nextTurn()
      if (seen !== this.#accesses) idleTurns = 0
      seen = this.#accesses
    }
  }

  /** Undoes unfinished transactions. Their requests are never answered. */
  #closeDatabases(): void {
    this.#databases._connectionQueues.clear()
    for (const database of this.#databases._databases.values()) {
      database.connections = []
      for (const transaction of database.transactions.splice(0)) {
        if (transaction._state === 'finished') continue
        for (const undo of transaction._rollbackLog.reverse()) undo()
        Object.assign(transaction, { _state: 'finished', _requests: [] })
      }
    }
  }

  #addFaultsToDatabases(): void {
    const phone = this
    const { _databases: databases, _connectionQueues: queues } = this.#databases
    for (const method of ['open', 'deleteDatabase'] as const) {
      this.#replace(this.#databases, method, original => (name: string, version?: number) => {
        phone.#startAccess(`database ${name}`)
        if (isRunEnded()) return new IDBOpenDBRequest()
        if (this.#isFull && !databases.has(name)) throw createFullError()
        queues.set(name, Promise.all([queues.get(name), phone.#waitForResponse(`database ${name}`)]))
        return original.call(this.#databases, name, version)
      })
    }
    this.#replace(this.#databases, 'databases', original => () => {
      return phone.access('database').then(() => original.call(this.#databases))
    })
    this.#replace(IDBDatabase.prototype, 'transaction', original => {
      return function (this: IDBDatabase, ...args) {
        phone.#startAccess(`database ${this.name}`)
        if (isRunEnded()) throw new DOMException('The connection is closed', 'InvalidStateError')
        return original.apply(this, args)
      }
    })
    this.#replace(IDBTransaction.prototype as FakeTransaction, '_start', original => {
      return function (this: FakeTransaction) {
        phone.#accesses++
        this._started = true
        const isSilent = this._state !== 'finished' && phone.#has('silent', `database ${this.db.name}`)
        if (isSilent) phone.#onFaultEnd.push(() => this._start())
        else original.call(this)
      }
    })
    for (const method of ['put', 'add'] as const) {
      this.#replace(IDBObjectStore.prototype, method, original => {
        return function (this: IDBObjectStore, ...args) {
          if (!phone.#isFull) return original.apply(this, args)
          const operation = () => {
            throw createFullError()
          }
          return (this.transaction as FakeTransaction)._execRequestAsync({ source: this, operation })
        }
      })
    }
  }

  #replace<T, Name extends keyof T>(target: T, name: Name, create: (original: T[Name]) => T[Name]): void {
    const original = target[name]
    target[name] = create(original)
    this.#restore.push(() => {
      target[name] = original
    })
  }

  #createCaches() {
    const use = <T>(name: string, work: () => T) => this.access(`cache ${name}`).then(work)
    const open = (name: string) => {
      const texts = this.#caches.get(name) ?? new Map<string, string>()
      this.#caches.set(name, texts)
      const write = (key: string, text: string) => {
        if (this.#isFull) throw createFullError()
        texts.set(key, text)
      }
      return {
        match: (key: string) => use(name, () => (texts.has(key) ? new Response(texts.get(key)) : undefined)),
        keys: () => use(name, () => [...texts.keys()]),
        delete: (key: string) => use(name, () => texts.delete(key)),
        put: (key: string, response: Response) => response.text().then(text => use(name, () => write(key, text))),
      }
    }
    return {
      open: (name: string) => use(name, () => open(name)),
      keys: () => use('', () => [...this.#caches.keys()]),
      delete: (name: string) => use(name, () => this.#caches.delete(name)),
    }
  }

  #createLocks() {
    type Request = [LockGrantedCallback<unknown>] | [LockOptions, LockGrantedCallback<unknown>]
    const request = async (name: string, ...args: Request) => {
      const [{ mode = 'exclusive', ifAvailable }, work] = args.length === 2 ? args : [{}, ...args]
      const isTaken = () => this.#locks.some(lock => lock.name === name && [mode, lock.mode].includes('exclusive'))
      if (ifAvailable && isTaken()) return work(null)
      while (isTaken()) await new Promise(resolve => setTimeout(resolve, 100))
      if (isRunEnded()) await never()
      const lock = { name, mode }
      this.#locks.push(lock)
      try {
        return await work(lock)
      } finally {
        this.#locks = this.#locks.filter(each => each !== lock)
      }
    }
    return { request, query: async () => ({ held: this.#locks }) }
  }
}

const recordsOf = ({ rawObjectStores }: FakeDatabase): readonly object[] =>
  [...rawObjectStores.values()].flatMap(({ records }) => [...records.values()])

/** "Encrypts" without changing the text, so that a test finds it in the storage. Only the right key decrypts it. */
function createTransparentCrypto() {
  const subtle = {
    digest: async (_: string, data: Uint8Array<ArrayBuffer>) => data.buffer,
    generateKey: async () => ({ id: Math.random().toFixed(9) }),
    encrypt: async (_: object, { id }: { id: string }, data: Uint8Array) =>
      new TextEncoder().encode(`${id} ${new TextDecoder().decode(data)}`).buffer,
    decrypt: async (_: object, { id }: { id: string }, data: ArrayBuffer) => {
      const text = new TextDecoder().decode(data)
      if (!text.startsWith(`${id} `)) throw new DOMException('Wrong key', 'OperationError')
      return new TextEncoder().encode(text.slice(id.length + 1))
    },
  }
  return { getRandomValues: crypto.getRandomValues.bind(crypto), subtle }
}

/** For `JSON.stringify`: turns stored bytes into their text. With the app lock, encrypted texts are also in Base64. */
function decodeBytes(_: string, value: unknown): unknown {
  if (!(value instanceof ArrayBuffer)) return value
  return new TextDecoder().decode(value).replace(/sealed:[^.]*\.(.*)/, (_, data) => `sealed ${atob(data)}`)
}
