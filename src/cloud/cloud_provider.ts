import { SentryErrorTrackingService } from '../diagnostics/error_tracking'
import { AppConfig } from '../kernel/app_config'
import { inApp } from '../kernel/scope'
import { DeviceInfoManager } from '../platform/device_info'
import { PackageInfo } from '../platform/package_info'
import { AppDeviceInfoInterceptor } from './device_info_hook'
import { ErrorCaptureHook } from './error_capture_hook'
import { type Hook, HttpClient, type SendOptions } from './http_client'
import { CustomLogInterceptor } from './log_hook'
import type { Operation } from './operation'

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
      ),
  )

  #demo: Hook | undefined
  #user = new AbortController()
  readonly main = new HttpClient(() => AppConfig.hostUrl || AppConfig.cloudHost)
  readonly lookup = new HttpClient(() => AppConfig.lookupHost)
  /** Renews the session and repeats what was refused. It has no hook that would renew the session in turn. */
  readonly session = new HttpClient(() => AppConfig.hostUrl || AppConfig.cloudHost)

  /** For services that aren't the maker's. */
  readonly outside = new HttpClient(() => '')

  /** `cloudHooks` tell the maker's cloud what no other service needs to know. */
  constructor(hooks: readonly Hook[], cloudHooks: readonly Hook[] = []) {
    for (const client of [this.main, this.lookup, this.session]) client.hooks.push(...hooks, ...cloudHooks)
    this.outside.hooks.push(...hooks)
  }

  get isDemoMode(): boolean {
    return this.#demo !== undefined
  }

  async setDemoMode(isOn: boolean): Promise<void> {
    if (isOn === this.isDemoMode) return
    if (!isOn) {
      for (const { hooks } of [this.main, this.outside]) {
        hooks.splice(0, hooks.length, ...hooks.filter(hook => hook !== this.#demo))
      }
      this.#demo = undefined
      return
    }
    const { createDemoInterceptor } = await import('./demo/demo_interceptor')
    if (this.isDemoMode) return
    this.#demo = createDemoInterceptor()
    for (const { hooks } of [this.main, this.outside]) hooks.push(this.#demo)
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

  send<T>(operation: Operation<T>, { signal }: SendOptions = {}): Promise<T> {
    if (operation.host === 'lookup') return this.lookup.send(operation, { signal })
    const untilUserLeaves = signal ? AbortSignal.any([signal, this.userSignal]) : this.userSignal
    const client = typeof operation.host === 'object' ? this.outside : this.main
    return client.send(operation, { signal: untilUserLeaves })
  }
}
