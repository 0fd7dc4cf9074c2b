/*
 * Loads feature flags over HTTP and installs them in the Gatekeeper, where the rest of the app
 * reads them. The start of the app and the return to it both end in #load, which requests flags
 * for the signed-in user or, without one, the general list. The start retries failed attempts and
 * limits how long the caller waits, while a refresh tries once and only logs a failure. Two
 * counters order overlapping requests, and the second one also shows whether flags have been
 * applied at all.
 */
import { skip } from 'rxjs'
import * as z from 'zod/mini'
import { AppConfig } from '../../kernel/app_config'
import { appBuildTimeSettings } from '../../kernel/build_time_settings'
import { AppFailure } from '../../kernel/failure'
import { type DependencyGetter, provideWhileAppIsOpen } from '../../kernel/scope'
import { AppNameAndVersion } from '../../platform/app_name_and_version'
import { DeviceInfoManager } from '../../platform/device_info'
import { AppLifeCycle } from '../../platform/life_cycle'
import { formatUtcDateTime } from '../../utils/text'
import { waitForResultOrTimeout } from '../../utils/wait_for_result_or_timeout'
import { waitMilliseconds } from '../../utils/wait_milliseconds'
import { AppLogger } from '../app_logger'
import { CurrentUserProvider, type FeatureFlagUser } from '../current_user'
import { Gatekeeper } from './gatekeeper'

interface Trait {
  readonly trait_key: string
  readonly trait_value: string | number
}

/**
 * `enabled` may be null or missing, so that one incomplete flag doesn't make the whole response
 * invalid.
 */
const flagList = z.array(z.object({ feature: z.object({ name: z.string() }), enabled: z.nullish(z.boolean()) }))
const identityResponse = z.object({ flags: flagList })

const maxAttempts = 3
const firstPauseMs = 100
const responseTimeoutMs = 20_000
/**
 * Shorter than the timeout of a single response. The limit ends only the waiting: the attempts go
 * on, and flags that arrive later are still installed.
 */
const startTimeoutMs = 6000

const dependenciesOf = (get: DependencyGetter) => ({
  gatekeeper: get(Gatekeeper),
  packageInfo: get(AppNameAndVersion),
  deviceInfo: get(DeviceInfoManager),
  findUser: () => get(CurrentUserProvider).forFlags(),
  lifeCycle: get(AppLifeCycle),
})

/** Loads the feature flags for the current user and phone. */
export class FlagDuzuvUseCase {
  static readonly provided = provideWhileAppIsOpen(get => new FlagDuzuvUseCase(dependenciesOf(get)))

  #requestCount = 0
  #latestApplied = 0

  constructor(private readonly services: ReturnType<typeof dependenciesOf>) {
    // The state emits its current value on subscription. Skipping it keeps the creation of this
    // object from counting as a return to the app.
    services.lifeCycle.state.pipe(skip(1)).subscribe(state => {
      if (state === 'resumed' && services.gatekeeper.isOn('oldFileManagerApi')) void this.refresh()
    })
  }

  /** Resolves when the flags are loaded, or after six seconds. Never rejects. */
  async startWithinLimit(): Promise<void> {
    // initWithRetries resolves to undefined, which the check below would take for a timeout, hence
    // the `true`.
    const started = this.initWithRetries().then(() => true)
    try {
      if (!(await waitForResultOrTimeout(started, startTimeoutMs))) throw new Error('Future timed out after 6 seconds.')
      AppLogger.d('Return to next execution')
    } catch (error) {
      AppLogger.e(`Error: ${error}`)
    }
  }

  async initWithRetries(): Promise<void> {
    for (let attempt = 1; ; attempt++) {
      try {
        // Without `await`, a rejection would leave the method directly, past the `catch` and its
        // retries.
        return await this.#start()
      } catch (error) {
        AppLogger.e(`Flagsmith: initialization failed (attempt ${attempt}/${maxAttempts})`, error)
        if (attempt === maxAttempts) {
          AppLogger.e(`Flagsmith: failed to initialize after ${maxAttempts} attempts.`)
          throw error
        }
        AppLogger.d('Flagsmith: retrying...')
        // Doubles the pause each time: 100 * 2 ** 0 = 100 ms after the first attempt, 100 * 2 ** 1
        // = 200 ms after the second. The third attempt throws before it gets here.
        await waitMilliseconds(firstPauseMs * 2 ** (attempt - 1))
      }
    }
  }

  /** Reloads the flags, if they were loaded before, for the current user. Keeps the current ones if that fails. */
  async refresh(): Promise<void> {
    // Request numbers start at 1, so 0 means that no flags have been applied yet.
    if (this.#latestApplied === 0) return
    try {
      await this.#load()
      AppLogger.d('Flagsmith: flags refreshed')
    } catch (error) {
      AppLogger.e('Flagsmith: Error refreshing flags', error)
      AppLogger.e('Flagsmith: can not refresh flags', error)
    }
  }

  async #start(): Promise<void> {
    try {
      await this.#load()
      AppLogger.d('Flagsmith: initialized sdk')
    } catch (error) {
      AppLogger.e('Flagsmith: can not initialize sdk', error)
      throw error
    }
  }

  /**
   * Requests the flags and applies them, unless a newer request has already been answered. For example, the app
   * requests the flags at its start if nobody is signed in, and again after the sign-in. The first response may arrive
   * last.
   */
  async #load(): Promise<void> {
    // Taken before the first `await`, so that the numbers follow the order in which the loads
    // began, however long the user lookup takes.
    const requestNumber = ++this.#requestCount
    const user = await this.services.findUser()
    // A user without an ID, as in demo mode, is sent with the identifier '0'.
    const flags = user
      ? await this.#fetchForIdentity(String(user.id ?? 0), [...userTraits(user), ...this.#deviceTraits()])
      : await this.#fetchWithoutUser()
    // If request 2 was applied first, request 1 stops here, as 1 < 2. If request 2 failed,
    // #latestApplied is still lower and request 1 is applied.
    if (requestNumber < this.#latestApplied) return
    this.#latestApplied = requestNumber
    this.services.gatekeeper.install(flags)
  }

  async #fetchForIdentity(identifier: string, traits: readonly Trait[]): Promise<ReadonlyMap<string, boolean>> {
    const response = await this.#request('identities/', {
      method: 'POST',
      body: JSON.stringify({ identifier, traits }),
    })
    return toMap(identityResponse.parse(response).flags)
  }

  async #fetchWithoutUser(): Promise<ReadonlyMap<string, boolean>> {
    return toMap(flagList.parse(await this.#request('flags/', {})))
  }

  /**
   * The path is relative, so if `flagsUrl` has a path, that has to end with a slash, or its last
   * segment gets replaced. `headers` and `signal` come after `init` and win over it.
   */
  async #request(path: string, init: RequestInit): Promise<unknown> {
    const headers = {
      Accept: 'application/json',
      'Content-Type': 'application/json',
      'X-Environment-Key': appBuildTimeSettings.flagsKey,
    }
    const signal = AbortSignal.timeout(responseTimeoutMs)
    const response = await fetch(new URL(path, appBuildTimeSettings.flagsUrl), { ...init, headers, signal })
    // `fetch` also resolves for error statuses. Throwing makes them count as a failed attempt.
    if (!response.ok) throw new AppFailure('refused', `flag service: ${response.status}`, { status: response.status })
    return response.json()
  }

  #deviceTraits(): Trait[] {
    const { version, buildNumber } = this.services.packageInfo
    return [
      trait('appVersion', version),
      trait('buildNumber', /^\d+$/.test(buildNumber) ? Number(buildNumber) : 0),
      trait('osVersion', `Android ${this.services.deviceInfo.osVersion}`),
      trait('osName', 'Android'),
    ]
  }
}

/**
 * Leaves out properties that are undefined. The region doesn't depend on the user object and comes
 * from AppConfig in upper case, such as 'US'.
 */
function userTraits({ id, email, registeredAtSeconds, roles }: FeatureFlagUser): Trait[] {
  const registered = registeredAtSeconds === undefined ? undefined : formatUtcDateTime(registeredAtSeconds)
  const traits = { userId: id === undefined ? undefined : String(id), email, registrationDate: registered }
  return Object.entries({ ...traits, userLevel: roles, region: AppConfig.userRegion.toUpperCase() }).flatMap(
    ([key, value]) => (value === undefined ? [] : [trait(key, value)]),
  )
}

function trait(key: string, value: string | number): Trait {
  return { trait_key: key, trait_value: value }
}

/**
 * Drops flags without a boolean, so that their default value applies: 'sentry' with true and 'vat'
 * with null give a map with only 'sentry'. If a name occurs twice, the last boolean wins.
 */
function toMap(flags: z.infer<typeof flagList>): ReadonlyMap<string, boolean> {
  return new Map(flags.flatMap(flag => (typeof flag.enabled === 'boolean' ? [[flag.feature.name, flag.enabled]] : [])))
}
