import { BehaviorSubject, type Observable, Subject } from 'rxjs'
import { SentryErrorTrackingService } from '../diagnostics/error_tracking'
import { AppConfig } from '../kernel/app_config'
import type { DeviceRefusal } from '../kernel/failure'
import { provideWhileAppIsOpen } from '../kernel/scope'
import { AppNameAndVersion } from '../platform/app_name_and_version'
import { DeviceInfoManager } from '../platform/device_info'
import { AppLifeCycle } from '../platform/life_cycle'
import { loadTemporalPolyfill } from '../platform/temporal_polyfill'
import type { ApiCall, ApiCallSender } from './api_call'
import { ReliableApiCallSender } from './change_sender'
import { ConnectivityUseCase } from './connectivity_use_case'
import { AppDeviceInfoInterceptor } from './device_info_interceptor'
import { ErrorCaptureInterceptor } from './error_capture_interceptor'
import { HttpClient, type HttpInterceptor, type HttpRequestOptions } from './http_client'
import type { ServerConnectionMonitor } from './idle_timeout_fetch'
import { CustomLogInterceptor } from './log_interceptor'

/** Default connection monitor, for example in tests. It assumes that there is always a good connection. */
const alwaysOnline: ServerConnectionMonitor = {
  online: new BehaviorSubject(true),
  lostRequests: false,
  hasNetwork: true,
  reportSlowResponse: () => {},
  reportData: () => {},
}

/**
 * Sends API calls. Most go to our server in the user's region, with the user's token. The region lookup, which handles
 * sign-in for all regions, only gets the token to delete the account.
 */
export class CloudProvider {
  static readonly provided = provideWhileAppIsOpen(
    get =>
      new CloudProvider(
        [new ErrorCaptureInterceptor(get(SentryErrorTrackingService)), new CustomLogInterceptor()],
        [new AppDeviceInfoInterceptor(get(AppNameAndVersion), get(DeviceInfoManager))],
        get(ConnectivityUseCase),
        get(AppLifeCycle),
      ),
  )

  #demo: HttpInterceptor | undefined
  #user = new AbortController()
  readonly main: HttpClient
  readonly lookup: HttpClient
  /**
   * Sends the requests that renew the session, and then repeats refused requests. Unlike `main`, it doesn't renew the
   * session after a response with status 401. This avoids an endless loop.
   */
  readonly session: HttpClient

  readonly thirdParty: HttpClient
  readonly #changes: ReliableApiCallSender
  readonly #deviceRefusals = new Subject<DeviceRefusal>()

  /** `hooks` apply to all requests, `cloudHooks` only to those to our own server. */
  constructor(
    hooks: readonly HttpInterceptor[],
    cloudHooks: readonly HttpInterceptor[] = [],
    connection: ServerConnectionMonitor = alwaysOnline,
    lifeCycle?: Pick<AppLifeCycle, 'state'>,
  ) {
    const userHost = () => AppConfig.hostUrl || AppConfig.cloudHost
    this.main = new HttpClient(userHost, connection)
    this.lookup = new HttpClient(() => AppConfig.lookupHost, connection)
    this.session = new HttpClient(userHost, connection)
    this.thirdParty = new HttpClient(() => '', connection)
    this.#changes = new ReliableApiCallSender(connection)
    lifeCycle?.state.subscribe(state => state !== 'resumed' && this.#changes.flush())
    for (const client of [this.main, this.lookup, this.session]) client.hooks.push(...hooks, ...cloudHooks)
    this.thirdParty.hooks.push(...hooks)
    this.main.hooks.push({
      onFailure: ({ deviceRefusal }) => void (deviceRefusal && this.#deviceRefusals.next(deviceRefusal)),
    })
  }

  /**
   * Emits when the server has refused a request because its device is gone, or because the user lacks the right to it.
   * The app's list of devices is outdated then.
   */
  get deviceRefusals(): Observable<DeviceRefusal> {
    return this.#deviceRefusals
  }

  get isDemoMode(): boolean {
    return this.#demo !== undefined
  }

  /**
   * Turns demo mode on or off. In demo mode, the app itself responds to the requests of `main`. Requests to third-party
   * services are still sent.
   */
  async setDemoMode(isOn: boolean): Promise<void> {
    if (isOn === this.isDemoMode) return
    const { hooks } = this.main
    if (!isOn) {
      hooks.splice(0, hooks.length, ...hooks.filter(hook => hook !== this.#demo))
      this.#demo = undefined
      return
    }
    const { createDemoRequestInterceptor } = await this.loadDemo()
    if (this.isDemoMode) return
    this.#demo = createDemoRequestInterceptor()
    hooks.push(this.#demo)
  }

  /** Loads the code and data of the demo. Call this before `setDemoMode`, which then takes no time. */
  async loadDemo() {
    // The demo's data uses `Temporal` as soon as its code runs. After a failed import, the browser wouldn't try again.
    await loadTemporalPolyfill()
    return import('./demo/demo_interceptor')
  }

  /** Abort signal for requests of the signed-in user. It aborts them at sign-out. */
  get userSignal(): AbortSignal {
    return this.#user.signal
  }

  /**
   * Aborts the user's pending requests. Otherwise, a late response could restore the user's data after the sign-out, or
   * end the next session.
   */
  endUserSession(): void {
    this.main.accessToken = undefined
    this.#user.abort()
    this.#user = new AbortController()
  }

  /** Sends a request. If the response to a change is lost, finds out whether it was applied: see `ifOutcomeUnknown`. */
  send<T>(apiCall: ApiCall<T>, { signal }: HttpRequestOptions = {}): Promise<T> {
    const all = apiCall.host === 'lookup' ? [] : [this.userSignal]
    const until = AbortSignal.any(signal ? [signal, ...all] : all)
    const ask = this.#senderUntil(until)
    // The demo refuses most changes with status 500. From the server, this would mean that the outcome is unknown.
    return this.isDemoMode ? ask(apiCall) : this.#changes.send(apiCall, ask, until)
  }

  /**
   * Sends several requests as one change. Use it to change a part of a record that the server only replaces as a whole:
   * `sendAll` loads the record and saves it with the change. It waits for earlier changes of the thing that `path`
   * identifies, which the loaded record then contains. After a lost response, `sendAll` is called again.
   */
  sendTogether<T>(path: string, sendAll: (send: ApiCallSender) => Promise<T>): Promise<T> {
    const until = this.userSignal
    const send = this.#senderUntil(until)
    return this.isDemoMode ? sendAll(send) : this.#changes.sendTogether(path, sendAll, send, until)
  }

  #senderUntil(signal: AbortSignal): ApiCallSender {
    return apiCall => this.#clientOf(apiCall).send(apiCall, { signal })
  }

  #clientOf({ host }: ApiCall<unknown>): HttpClient {
    if (host === 'lookup') return this.lookup
    return typeof host === 'object' ? this.thirdParty : this.main
  }
}
