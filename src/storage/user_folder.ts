import { BehaviorSubject } from 'rxjs'
import * as z from 'zod/mini'
import { AppLogger } from '../diagnostics/app_logger'
import { type DependencyGetter, type DependencyScope, provideWhileAppIsOpen } from '../kernel/scope'
import type { ObservableValue } from '../kernel/state'
import { SecureStore } from '../platform/secure_store'
import { SynchronousStorage } from '../platform/synchronous_storage'
import { encodeBase64 } from '../platform/text_encryption'
import { waitForResultOrTimeout } from '../utils/wait_for_result_or_timeout'
import { type DurableRecord, DurableStore } from './durable_store'
import { Folder } from './folder'
import { nameInFolder } from './folder_names'
import { KeyValueStore } from './key_value_store'
import { PreferenceStore } from './preference_store'

/** What the next start has to know about the user who is signed in, or was the last one. */
const UserRecord = z.object({
  /** When the record was changed, in milliseconds since the epoch. */
  changedAt: z.number(),
  /** The name of the open folder. Missing after a sign-out, and for guests. */
  folder: z.optional(z.string()),
  /** The name of the folder with what the same user finds again after a sign-out, such as their saved filters. */
  kept: z.optional(z.string()),
  /** A hash of the user's email address, to recognize them when they sign in. */
  emailHash: z.optional(z.string()),
  /** Set while the user's account is being deleted: the ID with which their pending payments are stored. */
  deletedAccount: z.optional(z.string()),
})
type UserRecord = z.infer<typeof UserRecord>
type LastUser = Omit<UserRecord, 'changedAt' | 'folder'>

const recordKey = 'user_folder'
const durableRecord: DurableRecord<UserRecord> = { key: recordKey, kind: UserRecord, byDefault: { changedAt: 0 } }

/** If a phone's databases don't respond, a sign-out doesn't wait for them. */
const leavingTimeoutMs = 3000

const emailKey = 'email'

const dependenciesOf = (get: DependencyGetter) => ({
  durableStore: get(DurableStore),
  secureStore: get(SecureStore),
  storage: get(SynchronousStorage),
  preferences: get(PreferenceStore),
})

/**
 * Opens the folder with a user's data when they sign in, and leaves it when they sign out. A durable record contains
 * the folder's random name. To sign out is to remove the name: from then on, nobody finds the data, and
 * `ClearCacheUseCase` deletes it some time later. The record doesn't name the folders of guests (users without
 * "Remember me") and of the demo, so they are gone after a restart.
 *
 * There are two copies of the record, and the newer one counts: the phone may lose the latest changes of `localStorage`,
 * and its databases may fail.
 */
export class UserFolder {
  static readonly provided = provideWhileAppIsOpen(get => new UserFolder(dependenciesOf(get)))

  readonly #current = new BehaviorSubject<Folder | undefined>(undefined)
  #lastUser: LastUser = {}
  #isRemembered = false
  #changedAt = 0
  /** The database from which `readAhead` reads. */
  #expected: { readonly name: string; readonly database: KeyValueStore } | undefined
  /** Functions that release the locks of the folders that this window uses, by name. */
  readonly #locks = new Map<string, () => void>()
  /** The folders that this window has left. They can be deleted even if the record can't be read. */
  readonly #left = new Set<string>()

  constructor(private readonly services: ReturnType<typeof dependenciesOf>) {}

  /** The open folder. It stays open while the user's session has ended or is locked, since they may continue. */
  get current(): ObservableValue<Folder | undefined> {
    return this.#current
  }

  /** Whether the next start opens the current folder. Not if the user is a guest (without "Remember me"). */
  get isRemembered(): boolean {
    return this.#isRemembered
  }

  /** Whether a user has already signed in on this phone. Call this after `restore`. */
  get hadUser(): boolean {
    return this.#changedAt > 0
  }

  /** Starts to read from the folder that will probably be opened. Otherwise, the first page would wait for it. */
  readAhead(name: string, boxes: readonly string[]): void {
    this.#expected = { name, database: Folder.openDatabase(name) }
    for (const box of boxes) this.#expected.database.readAhead(box)
  }

  /** Opens the folder of the last session, if there is one. Never rejects. */
  async restore(): Promise<void> {
    const { changedAt, folder, ...lastUser } = await this.#readRecord().catch(error => {
      AppLogger.e('Failed to read who is signed in', error)
      return this.#readCopy()
    })
    // Renews the copy, which may be the only one that the next start can read.
    if (changedAt > this.#readCopy().changedAt) this.#storeCopy({ changedAt, folder, ...lastUser })
    this.#changedAt = changedAt
    this.#lastUser = lastUser
    this.#isRemembered = folder !== undefined
    if (folder === undefined) return
    const database = this.#expected?.name === folder ? this.#expected.database : undefined
    this.#open(new Folder(this.services, lastUser.kept, folder, database))
  }

  /**
   * Opens the folder for a user who signs in. If they were the last user, they continue where they were, so that unsent
   * changes are still sent. If somebody else's folder is open, first calls `signOut`, which has to `leave` it.
   */
  async enter(email: string, signOut: () => Promise<void>): Promise<void> {
    // The record may not have been readable at the start.
    if (!this.#current.value) await this.restore()
    const { kept, emailHash } = this.#lastUser
    const isLastUser = kept !== undefined && emailHash !== undefined && emailHash === (await hashEmail(email, kept))
    const previous = this.#current.value
    if (previous && !isLastUser) await signOut()
    if (!previous || !isLastUser) {
      const folder = new Folder(this.services, isLastUser ? kept : undefined)
      this.#lastUser = { kept: folder.kept, emailHash: await hashEmail(email, folder.kept) }
      this.#isRemembered = false
      this.#open(folder)
    }
    await this.writeKept(emailKey, email)
  }

  /**
   * Makes the next start open the current folder. Call this when everything that the start needs is stored. With
   * `false`, the next start finds nobody's data, since the user is a guest. Resolves to false if the phone may forget this.
   */
  remember(isRemembered: boolean): Promise<boolean> {
    this.#isRemembered = isRemembered
    return this.#storeRecord()
  }

  /**
   * Signs the user out: the next start no longer finds their data. Resolves when this is on the disk. Reads no database
   * before, since the phone's databases may not respond.
   */
  async leave(): Promise<void> {
    const folder = this.#current.value
    if (!folder) return
    const isSameUser = this.#adoptChanges()
    const { deletedAccount } = this.#lastUser
    if (deletedAccount !== undefined) this.#lastUser = { deletedAccount }
    else if (!this.#isRemembered) this.#lastUser = {}
    this.#close(folder)
    this.#show(undefined)
    if (!isSameUser) return
    const isStored = this.#storeRecord().then(async isDone => {
      // If the phone's storage is full, the browser can't change the record, but it can delete the session.
      if (!isDone) await this.services.secureStore.clear(nameInFolder(folder.name, ''))
    })
    await waitForResultOrTimeout(
      isStored.catch(error => AppLogger.w(`Failed to delete the session: ${error}`)),
      leavingTimeoutMs,
    )
  }

  /** Opens an empty folder. Returns a function that opens the previous one again. */
  openForDemo(): () => void {
    const previous = this.#current.value
    const demo = new Folder(this.services)
    this.#open(demo)
    return () => {
      this.#close(demo)
      this.#show(previous)
    }
  }

  /** The email address of the user who is signed in, or was the last one. */
  readEmail(): Promise<string | undefined> {
    return this.readKept(emailKey)
  }

  /** Reads a secure text that the user finds again when they sign in after a sign-out. */
  async readKept(key: string): Promise<string | undefined> {
    const kept = this.#kept
    return kept === undefined ? undefined : this.services.secureStore.read(nameInFolder(kept, key))
  }

  async writeKept(key: string, text: string | undefined): Promise<void> {
    const kept = this.#kept
    if (kept !== undefined) await this.services.secureStore.write(nameInFolder(kept, key), text)
  }

  /** If the user's account is being deleted, the ID with which their pending payments are stored. */
  get deletedAccount(): string | undefined {
    return this.#lastUser.deletedAccount
  }

  /** If this is set, the next sign-out leaves nothing of the user on the phone, not even their email address. */
  async setDeletedAccount(deletedAccount: string | undefined): Promise<void> {
    const isSameUser = this.#adoptChanges()
    if (deletedAccount === this.#lastUser.deletedAccount) return
    this.#lastUser = { ...this.#lastUser, deletedAccount }
    if (isSameUser) await this.#storeRecord()
  }

  /** Whether this window uses a folder. */
  isUsedByThisWindow(name: string): boolean {
    return this.#locks.has(name)
  }

  /** Whether a folder may be deleted. Rejects if that's unknown because the record can't be read. */
  async isUnused(name: string): Promise<boolean> {
    const { folder, kept } = await this.#readRecord().catch(error => {
      if (!this.#left.has(name)) throw error
      return this.#readCopy()
    })
    return !this.isUsedByThisWindow(name) && name !== folder && name !== kept
  }

  /** Gives the pages of a signed-in user the stores in their folder. */
  provideStores(home: DependencyScope): void {
    const folder = this.#current.value
    if (!folder) throw new Error('Nobody is signed in')
    home
      .bind(Folder, () => folder)
      .bind(KeyValueStore, () => folder.database)
      .bind(PreferenceStore, () => folder.preferences)
  }

  /**
   * Adopts what another window of the same user has changed in the record, such as `deletedAccount`. Returns false if the
   * other window has signed somebody in or out instead. This window is then about to reload, but it may have been
   * suspended for long, and must not sign out the next user.
   */
  #adoptChanges(): boolean {
    const { changedAt, folder, ...lastUser } = this.#readCopy()
    if (changedAt <= this.#changedAt) return true
    if (folder !== this.#current.value?.name) return false
    this.#changedAt = changedAt
    this.#lastUser = lastUser
    return true
  }

  get #kept(): string | undefined {
    return this.#current.value?.kept ?? this.#lastUser.kept
  }

  #open(folder: Folder): void {
    for (const name of [folder.name, folder.kept]) if (!this.#locks.has(name)) this.#locks.set(name, holdLock(name))
    this.#show(folder)
  }

  #show(folder: Folder | undefined): void {
    AppLogger.logTo(folder?.nameOf('logs'))
    this.#current.next(folder)
  }

  #close(folder: Folder): void {
    this.#left.add(folder.name)
    for (const name of [folder.name, folder.kept]) {
      this.#locks.get(name)?.()
      this.#locks.delete(name)
    }
  }

  async #readRecord(): Promise<UserRecord> {
    const { durableStore } = this.services
    const stored = await durableStore.read(durableRecord)
    const copy = this.#readCopy()
    if (copy.changedAt <= stored.changedAt) return stored
    durableStore.set(durableRecord, copy).catch(() => {})
    return copy
  }

  #readCopy(): UserRecord {
    try {
      return z.parse(UserRecord, JSON.parse(this.services.storage.get(recordKey) ?? ''))
    } catch {
      return durableRecord.byDefault
    }
  }

  #storeCopy(record: UserRecord): void {
    this.services.storage.set(recordKey, JSON.stringify(record))
  }

  /** Resolves to false if the change is only in `localStorage`. */
  async #storeRecord(): Promise<boolean> {
    // Always increases, even if the phone's clock was set back.
    this.#changedAt = Math.max(Date.now(), this.#changedAt + 1)
    const folder = this.#isRemembered ? this.#current.value?.name : undefined
    const isKept = folder !== undefined || this.#current.value === undefined
    const record = { changedAt: this.#changedAt, folder, ...(isKept && this.#lastUser) }
    this.#storeCopy(record)
    try {
      await this.services.durableStore.set(durableRecord, record)
      return true
    } catch (error) {
      AppLogger.w(`Failed to store who is signed in: ${error}`)
      return false
    }
  }
}

/** The salt is random, so the hash doesn't tell whether the same email address was used on another phone. */
async function hashEmail(email: string, salt: string): Promise<string | undefined> {
  const text = new TextEncoder().encode(`${salt} ${email.toLowerCase()}`)
  // Without HTTPS, browsers don't provide this function. No session can be stored then.
  const hash = await crypto.subtle?.digest('SHA-256', text)
  return hash && encodeBase64(new Uint8Array(hash))
}

/**
 * Prevents other windows from deleting the folder. Returns a function that releases the lock. Closing the window
 * releases it, too.
 */
function holdLock(name: string): () => void {
  let release = () => {}
  const released = new Promise<void>(resolve => (release = resolve))
  void navigator.locks?.request(name, { mode: 'shared' }, () => released).catch(() => {})
  return release
}
