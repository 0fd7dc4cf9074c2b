import { BehaviorSubject } from 'rxjs'
import { SentryErrorTrackingService } from '../diagnostics/error_tracking'
import { AppConfig } from '../kernel/app_config'
import { inApp } from '../kernel/scope'
import { DeviceInfoManager } from '../platform/device_info'
import { LifeCycle } from '../platform/life_cycle'
import { PackageInfo } from '../platform/package_info'
import { ChangeRoad } from './change_road'
import { ConnectivityUseCase } from './connectivity_use_case'
import { AppDeviceInfoInterceptor } from './device_info_hook'
import { ErrorCaptureHook } from './error_capture_hook'
import { type Hook, HttpClient, type SendOptions } from './http_client'
import { CustomLogInterceptor } from './log_hook'
import type { Ask, Operation } from './operation'
import type { Line } from './patient_fetch'

/** Used without a `ConnectivityUseCase`: the connection counts as always available. */
const steadyLine: Line = {
  online: new BehaviorSubject(true),
  wasDead: false,
  hasNetwork: true,
  suspect: () => {},
  heard: () => {},
}

/**
 * Sends all requests to our server. Most go to the user's region with the user's token. The region lookup, which handles
 * sign-in for all regions, never gets the token.
 */
export class CloudProvider {
  static readonly provided = inApp(
    get =>
      new CloudProvider(
        [new ErrorCaptureHook(get(SentryErrorTrackingService)), new CustomLogInterceptor()],
        [new AppDeviceInfoInterceptor(get(PackageInfo), get(DeviceInfoManager))],
        get(ConnectivityUseCase),
        get(LifeCycle),
      ),
  )

  #demo: Hook | undefined
  #user = new AbortController()
  readonly main: HttpClient
  readonly lookup: HttpClient
  /** Renews the session and repeats requests that were refused with 401. Doesn't itself renew the session on a 401. */
  readonly session: HttpClient

  /** Client for third-party services. */
  readonly outside: HttpClient
  readonly #changes: ChangeRoad

  /** `cloudHooks` only apply to our own server. */
  constructor(
    hooks: readonly Hook[],
    cloudHooks: readonly Hook[] = [],
    line: Line = steadyLine,
    lifeCycle?: Pick<LifeCycle, 'state'>,
  ) {
    const userHost = () => AppConfig.hostUrl || AppConfig.cloudHost
    this.main = new HttpClient(userHost, line)
    this.lookup = new HttpClient(() => AppConfig.lookupHost, line)
    this.session = new HttpClient(userHost, line)
    this.outside = new HttpClient(() => '', line)
    this.#changes = new ChangeRoad(line)
    lifeCycle?.state.subscribe(state => state !== 'resumed' && this.#changes.hurry())
    for (const client of [this.main, this.lookup, this.session]) client.hooks.push(...hooks, ...cloudHooks)
    this.outside.hooks.push(...hooks)
  }

  get isDemoMode(): boolean {
    return this.#demo !== undefined
  }

  /** In demo mode, requests to our server get canned responses. Third-party services are still requested. */
  async setDemoMode(isOn: boolean): Promise<void> {
    if (isOn === this.isDemoMode) return
    const { hooks } = this.main
    if (!isOn) {
      hooks.splice(0, hooks.length, ...hooks.filter(hook => hook !== this.#demo))
      this.#demo = undefined
      return
    }
    const { createDemoInterceptor } = await import('./demo/demo_interceptor')
    if (this.isDemoMode) return
    this.#demo = createDemoInterceptor()
    hooks.push(this.#demo)
  }

  /** Aborts when the user signs out. */
  get userSignal(): AbortSignal {
    return this.#user.signal
  }

  /** Aborts the user's pending requests. A late response could restore their data or end the next session. */
  forgetUser(): void {
    this.main.accessToken = undefined
    this.#user.abort()
    this.#user = new AbortController()
  }

  /** Sends a request. If the response to a change is lost, finds out whether it was applied: see `ifUnclear`. */
  send<T>(operation: Operation<T>, { signal }: SendOptions = {}): Promise<T> {
    const all = operation.host === 'lookup' ? [] : [this.userSignal]
    const until = AbortSignal.any(signal ? [signal, ...all] : all)
    const ask: Ask = question => this.#clientOf(question).send(question, { signal: until })
    return operation.ifUnclear && !this.isDemoMode ? this.#changes.send(operation, ask, until) : ask(operation)
  }

  #clientOf({ host }: Operation<unknown>): HttpClient {
    if (host === 'lookup') return this.lookup
    return typeof host === 'object' ? this.outside : this.main
  }
}
