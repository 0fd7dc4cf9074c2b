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

/** Where nobody watches the phone's connection. */
const steadyLine: Line = {
  online: new BehaviorSubject(true),
  wasDead: false,
  hasNetwork: true,
  suspect: () => {},
  heard: () => {},
}

/**
 * The one road to the maker's cloud. Most operations go to the cloud of the user's region and carry the user's token;
 * the region lookup answers sign-in for everyone and never gets one.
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
  /** Renews the session and repeats what was refused. It has no hook that would renew the session in turn. */
  readonly session: HttpClient

  /** For services that aren't the maker's. */
  readonly outside: HttpClient
  readonly #changes: ChangeRoad

  /** `cloudHooks` tell the maker's cloud what no other service needs to know. */
  constructor(
    hooks: readonly Hook[],
    cloudHooks: readonly Hook[] = [],
    line: Line = steadyLine,
    lifeCycle?: Pick<LifeCycle, 'state'>,
  ) {
    const usersCloud = () => AppConfig.hostUrl || AppConfig.cloudHost
    this.main = new HttpClient(usersCloud, line)
    this.lookup = new HttpClient(() => AppConfig.lookupHost, line)
    this.session = new HttpClient(usersCloud, line)
    this.outside = new HttpClient(() => '', line)
    this.#changes = new ChangeRoad(line)
    lifeCycle?.state.subscribe(state => state !== 'resumed' && this.#changes.hurry())
    for (const client of [this.main, this.lookup, this.session]) client.hooks.push(...hooks, ...cloudHooks)
    this.outside.hooks.push(...hooks)
  }

  get isDemoMode(): boolean {
    return this.#demo !== undefined
  }

  /** The demo answers in place of the user's cloud. Other services answer for themselves. */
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

  /** Aborts when the user leaves. */
  get userSignal(): AbortSignal {
    return this.#user.signal
  }

  /** Gives up whatever was asked for the user: a late answer would bring their data back, or end the next session. */
  forgetUser(): void {
    this.main.accessToken = undefined
    this.#user.abort()
    this.#user = new AbortController()
  }

  /** Of a change it also finds out how it ended when the answer got lost, as far as the operation says how. */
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
