import { BehaviorSubject } from 'rxjs'
import { expect, it, vi } from 'vitest'
import * as z from 'zod/mini'
import { getProfile } from '../cloud/api_calls/session'
import { CloudProvider } from '../cloud/cloud_provider'
// Load the demo's code before the first story: with its simulated clock, loading would seem to take forever.
import '../cloud/demo/demo_interceptor'
import { AnalyticsUseCase } from '../diagnostics/analytics_use_case'
import { AppLogger } from '../diagnostics/app_logger'
import { LogsStorage } from '../diagnostics/logs_storage'
import { AuthUseCase } from '../domain/session/auth_use_case'
import { BiometryUseCase } from '../domain/session/biometry_use_case'
import { SpecialModeUseCase } from '../domain/session/demo_mode/special_mode_use_case'
import { ProfileUseCase } from '../domain/session/profile_use_case'
import { SessionRenewal } from '../domain/session/session_renewal'
import { TokenStorageUseCase } from '../domain/session/token_storage_use_case'
import { AppConfig } from '../kernel/app_config'
import { Router } from '../kernel/router'
import { DependencyScope } from '../kernel/scope'
import { PictureCache } from '../media/picture_cache'
import { AppLifeCycle, type AppLifeCycleState } from '../platform/life_cycle'
import { PhoneNetworkStatus } from '../platform/network'
import { ScreenLockEncryptionKeyProvider } from '../platform/screen_lock'
import { KeyValueStore } from '../storage/key_value_store'
import { definePreferenceKeptAfterSignOut, defineUserPreference, PreferenceStore } from '../storage/preference_store'
import { UserFolder } from '../storage/user_folder'
import { FakePhone, type StorageFault } from '../testing/fake_phone'
import { waitMilliseconds } from '../utils/wait_milliseconds'
import { createRootDependencyScope } from './root_module'
import { SplashBloc } from './splash_bloc'

/** How long the app may take to delete data after a start. */
const tidyingUpMs = 60_000
/** How long "Log out", a login or a start may take, whatever the phone does. */
const maxWaitMs = 60_000
/** Without a fault, the simulated storage and server respond at once. */
const maxWaitOnGoodPhoneMs = 1000
const settings = defineUserPreference('story', z.string(), '')
const savedFilters = definePreferenceKeptAfterSignOut('story', z.string(), '')

/** Opens the app. This function knows how the app is built, the stories below only what users do and see. */
function openApp() {
  AppConfig.hostUrl = undefined
  AppLogger.logsStorage = new LogsStorage()
  const root = createRootDependencyScope()
    .bind(AppLifeCycle, () => ({ state: new BehaviorSubject<AppLifeCycleState>('resumed') }))
    .bind(PhoneNetworkStatus, () => ({ isUp: new BehaviorSubject(true), ping: async () => {} }))
    .bind(ScreenLockEncryptionKeyProvider, () => screenLock as unknown as ScreenLockEncryptionKeyProvider)
    .bind(Router, () => ({ currentRoutePath: '/' }) as Router)
  root.get(SessionRenewal)
  const cloud = root.get(CloudProvider)
  const demo = root.get(SpecialModeUseCase)
  /** Opens the home of the signed-in user, and returns their stores. */
  const home = () => {
    const scope = new DependencyScope('home', root, 'home')
    root.get(UserFolder).provideStores(scope)
    return {
      records: scope.get(KeyValueStore),
      pictures: scope.get(PictureCache),
      preferences: scope.get(PreferenceStore),
    }
  }
  return {
    cloud,
    demo,
    home,
    analytics: root.get(AnalyticsUseCase),
    auth: root.get(AuthUseCase),
    appLock: root.get(BiometryUseCase),
    start: () => root.get(SplashBloc).start(() => {}),
    getAccessToken: () => cloud.main.accessToken,
    readLastEmail: () => root.get(TokenStorageUseCase).read('email'),
    readProfile: () => root.get(ProfileUseCase).getStoredProfile(),
  }
}
type App = ReturnType<typeof openApp>

const screenLock = {
  isOffered: async () => true,
  makeKey: async () => ({ locked: { credentialId: 'lock', salt: '' }, key: { id: 'screen' } }),
  open: async () => ({ id: 'screen' }),
}

const users = ['ann', 'bob', 'cid'] as const
type User = (typeof users)[number]

/** Everything that is stored for a user contains their ID, or their name and what it is, as in `ann-picture`. */
const firstId = 9_900_000
const findUserData = (text: string) =>
  [...text.matchAll(/\b(ann|bob|cid|demo)-([a-z]+)|990000([012])/g)].map(([, name, what = 'id', id]) => ({
    owner: (name ?? users[Number(id)]) as User | 'demo',
    what,
  }))

/** A server that can end sessions and delete accounts. */
class FakeServer {
  /** Counts the ended sessions of each user. Their tokens and passwords contain this number. */
  readonly #endedSessions = { ann: 0, bob: 0, cid: 0 }
  readonly deletedUsers = new Set<User>()

  passwordOf = (user: User) => `${user}-password-${this.#endedSessions[user]}`

  endSession(user: User): void {
    this.#endedSessions[user]++
  }

  /** Returns the user whose token or password this is, unless it's no longer valid. */
  findUser(secret = ''): User | undefined {
    return users.find(
      user =>
        secret.includes(`${user}-`) && secret.endsWith(`-${this.#endedSessions[user]}`) && !this.deletedUsers.has(user),
    )
  }

  async respond({ pathname, searchParams, origin }: URL, { method, headers, body }: RequestInit): Promise<Response> {
    if (!pathname.startsWith('/api/') || pathname.endsWith('/versions/all')) return Response.json([])
    const { refreshToken, password } = typeof body === 'string' ? JSON.parse(body) : {}
    const authorization = new Headers(headers).get('Authorization')
    const user = this.findUser(refreshToken ?? password ?? searchParams.get('password') ?? authorization ?? '')
    if (!user) return Response.json({ errors: [{ code: 'InvalidUsernameOrPassword' }] }, { status: 401 })
    if (method === 'DELETE' && pathname.endsWith('/passwordconfirmation')) this.deletedUsers.add(user)
    return Response.json({
      accessToken: `${user}-access-${this.#endedSessions[user]}`,
      refreshToken: `${user}-refresh-${this.#endedSessions[user]}`,
      expiredUnixTime: Date.now() + 3_600_000,
      userId: firstId + users.indexOf(user),
      backendServiceURL: origin,
      region: 'US',
      email: `${user}-mail@x.com`,
      name: `${user}-name`,
    })
  }
}

/** Plays one story, and checks that the phone does what its users expect. */
class Story {
  readonly steps: string[] = []
  readonly #phone = new FakePhone()
  readonly #server = new FakeServer()
  #app!: App
  #isLocked = false
  /**
   * If so, only `localStorage` tells who was signed in last. If its latest changes were lost, the launch page may show
   * the email address of an earlier user. When the databases work again, the app may still be waiting for them.
   */
  #hasStartedWithoutDatabases = false
  /** The user who has logged in without "Remember me" since the start. */
  #guest: User | undefined
  /** The users who may be signed in after the next start. `undefined` stands for nobody. */
  #next = new Set<User | undefined>([undefined])
  /** Remembered users whose email address and saved filters may stay on the phone after their sign-out. */
  #lastUsers = new Set<User>()
  /** The remembered user's changes that the server doesn't have yet. */
  #unsent: string[] = []
  /**
   * Whether the user had to log in without databases. They only see their earlier changes after the next start, and may
   * lose new ones.
   */
  #isWithoutChanges = false
  /** Remembered users whose session couldn't be stored. Their data stays, since they may log in again. */
  readonly #usersWithoutSession = new Set<User>()
  /** Users who were signed out while only `localStorage` worked. If that is lost, the phone can't know about it. */
  #unsafe = { users: [] as readonly User[], flushes: 0 }

  constructor(private readonly random: () => number) {
    vi.stubGlobal('fetch', async (address: URL | string, init: RequestInit = {}) => {
      await this.#phone.access('server')
      const response = await this.#server.respond(new URL(address), init)
      await this.#phone.access('server')
      init.signal?.throwIfAborted()
      return response
    })
  }

  async play(stepCount: number): Promise<void> {
    try {
      await this.#start()
      for (let step = 0; step < stepCount; step++) {
        await this.#pick(this.#findPossibleSteps())()
        await this.#checkWhatUserSees()
      }
      if (this.#phone.fault) this.#setFault(undefined)
      await this.#restart()
      // While the app is locked, it can't find out whether the account was deleted.
      while (this.#isLocked) if (await this.#unlock()) break
      await this.#checkStorage()
    } finally {
      this.#phone.dispose()
    }
  }

  get #user(): User | undefined {
    const token = this.#app.getAccessToken()
    return users.find(user => token?.startsWith(user))
  }

  /** Whether databases don't even delete anything. */
  get #areDatabasesLost(): boolean {
    const { fault } = this.#phone
    return fault !== undefined && fault.kind !== 'full' && !fault.place.startsWith('cache')
  }

  #findPossibleSteps(): readonly (() => Promise<unknown>)[] {
    const user = this.#user
    const { demo, auth, cloud } = this.#app
    const changeFault = async () => this.#changeFault()
    const always = [() => this.#restart(), () => this.#endApp(), changeFault, changeFault]
    if (demo.mode.value === 'demo')
      return [
        ...always,
        () => this.#useApp('demo'),
        () => this.#act('the demo ends', () => demo.exitDemoMode(), 'endApp'),
      ]
    if (user) {
      const use = () => this.#useApp(user)
      const logOut = () => this.#endSession(`${user} logs out`, () => auth.signOut())
      const revoke = () => {
        this.#server.endSession(user)
        return this.#endSession(`the server ends the session of ${user}`, () =>
          cloud.send(getProfile()).catch(() => {}),
        )
      }
      const deleteAccount = () =>
        this.#endSession(`${user} deletes the account`, () => auth.deleteAccount(this.#server.passwordOf(user)))
      return [...always, use, use, logOut, logOut, this.#pick([revoke, deleteAccount, () => this.#turnOnAppLock(user)])]
    }
    const logIns = users
      .filter(each => !this.#server.deletedUsers.has(each))
      .flatMap(each => [true, true, false].map(isRemembered => () => this.#logIn(each, isRemembered)))
    const startDemo = () => this.#act('the demo starts', () => demo.enterDemoMode(), 'endApp')
    return [...always, ...logIns, startDemo, ...(this.#isLocked ? [() => this.#unlock()] : [])]
  }

  async #start(): Promise<void> {
    this.#guest = undefined
    this.#isWithoutChanges = false
    this.#hasStartedWithoutDatabases = this.#areDatabasesLost
    const start = async () => {
      this.#app = openApp()
      return this.#app.start()
    }
    const outcome = await this.#act('the app starts', start)
    if (outcome === 'ended') return
    this.#isLocked = outcome?.result === 'isLocked'
    if (this.#isLocked) return
    await this.#checkUser()
    if (!this.#phone.fault && this.random() < 0.3) await this.#checkStorage()
  }

  /** Checks after a start that the right user is signed in. */
  async #checkUser(): Promise<void> {
    // If the server has ended the session, the app needs a moment to notice.
    await this.#phone.perform(() => waitMilliseconds(5000), 5000)
    const user = this.#user
    if (user && !this.#next.has(user) && this.#server.findUser(this.#app.getAccessToken()))
      this.#fail('somebody who has logged out is signed in again', user)
    // Without its databases, the app may open the launch page. The user is signed in again at the next good start.
    if (this.#areDatabasesLost) return
    if (!this.#next.has(user)) this.#fail('a remembered user is signed out', [...this.#next].join())
    this.#next = new Set([user])
    if (user) this.#lastUsers = new Set([user])
  }

  /** Closes the app properly, which also writes `localStorage` to the disk. */
  async #restart(): Promise<void> {
    this.#phone.flush()
    await this.#endApp('restart')
  }

  async #endApp(step = 'the phone ends the app'): Promise<void> {
    this.steps.push(step)
    this.#phone.endApp()
    if (this.#unsafe.flushes === this.#phone.flushes) {
      this.#next = new Set([...this.#next, ...this.#unsafe.users])
      this.#lastUsers = new Set([...this.#lastUsers, ...this.#unsafe.users])
      for (const user of this.#unsafe.users) this.#usersWithoutSession.add(user)
    }
    await this.#start()
  }

  #changeFault(): void {
    const kind = this.#pick(['full', 'refused', 'silent'] as const)
    const places = ['', 'database', 'cache', this.#pick([...this.#phone.readStorage().keys()])]
    this.#setFault(this.#phone.fault ? undefined : { kind, place: kind === 'full' ? '' : this.#pick(places) })
  }

  #setFault(fault: StorageFault | undefined): void {
    this.steps.push(fault ? `${fault.place || 'storage'} is ${fault.kind}` : 'storage works')
    this.#phone.fault = fault
  }

  async #logIn(user: User, isRemembered: boolean): Promise<void> {
    const session = isRemembered ? user : undefined
    const previousUsers = users.filter(each => each !== session && this.#next.has(each))
    // If the phone may have forgotten the user, it may also have lost their changes.
    if (!isRemembered || [...this.#next].some(each => each !== user)) this.#unsent = []
    const logIn = () => this.#app.auth.login(`${user}-mail@x.com`, this.#server.passwordOf(user), isRemembered)
    await this.#act(`${user} logs in${isRemembered ? '' : ' as a guest'}`, logIn, 'fail', isDone => {
      if (isRemembered) this.#lastUsers.add(user)
      this.#next.add(session).add(undefined)
      if (!isDone) return
      if (this.#user !== user) this.#fail('a user can’t log in', user)
      this.#guest = isRemembered ? undefined : user
      this.#isWithoutChanges = this.#areDatabasesLost
      // A new session can't be stored then. But the previous one must be gone.
      const isStored = !this.#areDatabasesLost && this.#phone.fault?.kind !== 'full'
      this.#next = new Set(isStored ? [session] : [session, undefined])
      if (isStored) this.#usersWithoutSession.clear()
      else if (session) this.#usersWithoutSession.add(session)
      // On a full phone, `localStorage` is the only place that forgets the previous user's email address.
      if (this.#areDatabasesLost) this.#noteUnsafeSignOut(previousUsers)
      else if (this.#phone.fault?.kind !== 'full') this.#lastUsers = new Set(isRemembered ? [user] : [])
    })
  }

  async #endSession(step: string, work: () => Promise<unknown>): Promise<void> {
    const user = this.#user as User
    const token = this.#app.getAccessToken()
    const unsent = this.#unsent
    this.#unsent = []
    this.#isLocked = false
    await this.#act(step, work, 'fail', isDone => {
      this.#next.add(undefined)
      if (isDone && !this.#phone.fault) this.#usersWithoutSession.clear()
      // On a full phone, the app may forget that the account was being deleted. Without a stored session, the next start
      // can't ask the server whether it was.
      const isKnown = isDone || (this.#phone.fault?.kind !== 'full' && !this.#usersWithoutSession.has(user))
      if (this.#server.deletedUsers.has(user) && isKnown) this.#lastUsers.delete(user)
      if (this.#areDatabasesLost) this.#noteUnsafeSignOut([user])
      if (!this.#server.findUser(token) || (isDone && !this.#user)) this.#next = new Set([undefined])
      else if (isDone) {
        // Without databases, the app can't delete the account, since it doesn't know the email address.
        if (!this.#phone.fault) this.#fail('a user is still signed in', user)
        this.#unsent = unsent
      }
    })
  }

  #noteUnsafeSignOut(signedOut: readonly User[]): void {
    const { flushes } = this.#phone
    this.#unsafe = {
      users: this.#unsafe.flushes === flushes ? [...this.#unsafe.users, ...signedOut] : signedOut,
      flushes,
    }
  }

  async #turnOnAppLock(user: User): Promise<void> {
    const turnOn = () => this.#app.appLock.turnOn()
    await this.#act(`${user} turns on the app lock`, turnOn, 'endApp', (isDone, result) => {
      // If the session isn't stored, the phone may remember the guest nevertheless.
      if (this.#phone.fault || !isDone) {
        this.#lastUsers.add(user)
        this.#usersWithoutSession.add(user)
      }
      if (!this.#guest || (isDone && result !== 'done')) return
      // The guest is remembered from now on.
      this.#next = new Set(isDone ? [user] : [user, undefined])
      this.#lastUsers.add(user)
      this.#guest = undefined
    })
  }

  /** Resolves to false if the phone has ended the app meanwhile. */
  async #unlock(): Promise<boolean> {
    const { appLock, auth } = this.#app
    const unlock = async () => (await appLock.unlock()) === 'done' && auth.tryRestoreSession()
    if ((await this.#act('the user unlocks the app', unlock, 'endApp')) === 'ended') return false
    await this.#checkUser()
    return true
  }

  /** The user changes something without a connection, looks at a picture and sets preferences. */
  async #useApp(user: User | 'demo'): Promise<void> {
    const { records, pictures, preferences } = this.#app.home()
    const change = `${user}-change-${this.steps.length}`
    // If the databases are silent, the change may only be stored when somebody else is signed in.
    const unsent = user === 'demo' || this.#guest || this.#isWithoutChanges ? [] : this.#unsent
    const use = async () => {
      this.#app.analytics.track('story')
      preferences.set(settings, `${user}-settings`)
      preferences.set(savedFilters, `${user}-filters`)
      if (await records.put('story', change, { change })) unsent.push(change)
      await pictures.write('/picture', new Blob([`${user}-picture`]))
    }
    await this.#act(`${user} uses the app`, use, 'goOn')
  }

  async #checkWhatUserSees(): Promise<void> {
    const user = this.#app.demo.mode.value === 'demo' ? 'demo' : this.#user
    // While the app is locked, it can't find out yet whether the account was deleted.
    if (!user && (this.#hasStartedWithoutDatabases || this.#isLocked)) return
    const readHome = async () => {
      const { records, pictures, preferences } = this.#app.home()
      return {
        changes: await records.getAll('story'),
        picture: await (await pictures.read('/picture'))?.text(),
        settings: preferences.of(settings).value,
        filters: preferences.of(savedFilters).value,
        profile: await this.#app.readProfile(),
      }
    }
    const read = async () => JSON.stringify(user ? await readHome() : { email: await this.#app.readLastEmail() })
    const seen = await this.#phone.perform(read, maxWaitMs).catch(() => 'refused' as const)
    if (typeof seen === 'string') return
    const mayBeSeen: readonly (User | 'demo' | undefined)[] = user
      ? [user]
      : [...this.#lastUsers, ...this.#next, this.#guest]
    const other = findUserData(seen.result).find(({ owner }) => !mayBeSeen.includes(owner))
    if (other) this.#fail('somebody sees data of the previous user', `${user} sees ${other.owner}-${other.what}`)
    const lost = this.#unsent.find(change => !seen.result.includes(change))
    if (lost && this.#user && !this.#phone.fault && !this.#isWithoutChanges)
      this.#fail('an unsent change is lost', lost)
  }

  /** Checks that nothing of former users is left. Call this after a start without faults. */
  async #checkStorage(): Promise<void> {
    await this.#phone.perform(() => waitMilliseconds(tidyingUpMs), tidyingUpMs)
    for (const [place, text] of this.#phone.readStorage()) {
      for (const { owner, what } of findUserData(text)) {
        const isSurviving = ['mail', 'filters', 'id'].includes(what)
        const mayStay = owner !== 'demo' && (this.#next.has(owner) || (isSurviving && this.#lastUsers.has(owner)))
        if (!mayStay && !this.#usersWithoutSession.has(owner as User))
          this.#fail('data stays on the phone', `${owner}-${what} in ${place}`)
      }
    }
  }

  /**
   * Lets the user do something. Now and then, the phone ends the app meanwhile. `onEnd` gets whether the work was done.
   * If that takes too long, the story fails, or the user ends the app, or goes on without waiting.
   */
  async #act<T>(
    step: string,
    work: () => Promise<T>,
    ifLate: 'fail' | 'endApp' | 'goOn' = 'fail',
    onEnd: (isDone: boolean, result?: T) => void = () => {},
  ): Promise<{ readonly result: T } | 'ended' | undefined> {
    this.steps.push(step)
    const startedAt = Date.now()
    if (this.random() < 0.15) this.#phone.endAppAfter(Math.floor(this.random() ** 2 * 200))
    const outcome = await this.#phone.perform(work, maxWaitMs).catch(error => {
      if (!this.#phone.fault) throw error
      this.steps.push(`… which fails: ${error}`)
      return undefined
    })
    this.#phone.endAppAfter(Number.POSITIVE_INFINITY)
    const isGoodPhone = !this.#phone.fault && !this.#hasStartedWithoutDatabases
    if (isGoodPhone && Date.now() - startedAt > maxWaitOnGoodPhoneMs) this.#fail('a user has to wait', step)
    if (outcome === 'late' && ifLate === 'fail') this.#fail('a step never ends', step)
    if (outcome === 'late' && ifLate === 'goOn') return undefined
    const isEnded = outcome === 'ended' || outcome === 'late'
    onEnd(!isEnded, isEnded ? undefined : outcome?.result)
    if (!isEnded) return outcome
    await this.#endApp('… and the phone ends the app meanwhile')
    return 'ended'
  }

  #pick<T>(choices: readonly T[]): T {
    return choices[Math.floor(this.random() * choices.length)] as T
  }

  #fail(what: string, detail: string): never {
    throw new Error(`${what} (${detail})`)
  }
}

/** Returns a generator of random numbers between 0 and 1, which are the same for the same seed. */
function createRandom(seed: number): () => number {
  let state = seed * 7919 + 1
  return () => {
    state = (state * 48_271) % 2_147_483_647
    return state / 2_147_483_647
  }
}

/** To play more stories: `STORIES=300 SEED=1 npx vitest run random_stories` */
const { STORIES: storyCount = 20, SEED: firstSeed = 1, LOG: showsLog } = process.env

it('keeps the data of a remembered user, and nothing of others, in random stories', {
  timeout: 3_600_000,
  retry: 0,
}, async () => {
  const ignore = () => {}
  if (!showsLog) Object.assign(console, { debug: ignore, info: ignore, warn: ignore, error: ignore })
  // The logger reads the stack of each entry, which takes long.
  Error.stackTraceLimit = 0
  const failures: string[] = []
  for (let seed = Number(firstSeed); seed < Number(firstSeed) + Number(storyCount); seed++) {
    const story = new Story(createRandom(seed))
    await story.play(12).catch(error => failures.push(`${error}\nSEED=${seed}: ${story.steps.join('; ')}`))
  }
  expect(failures).toEqual([])
})
