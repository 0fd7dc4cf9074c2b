import { AppConfig } from '../kernel/app_config'
import { type Hook, HttpClient, type SendOptions } from './http_client'
import type { Operation } from './operation'

/**
 * The one road to the maker's cloud. Most operations go to the cloud of the user's region and carry the user's token;
 * the region lookup answers sign-in for everyone and never gets one.
 */
export class CloudProvider {
  readonly main = new HttpClient(() => AppConfig.hostUrl || AppConfig.cloudHost)
  readonly lookup = new HttpClient(() => AppConfig.lookupHost)

  constructor(hooks: readonly Hook[]) {
    this.main.hooks.push(...hooks)
    this.lookup.hooks.push(...hooks)
  }

  send<T>(operation: Operation<T>, options?: SendOptions): Promise<T> {
    return this[operation.host ?? 'main'].send(operation, options)
  }
}
