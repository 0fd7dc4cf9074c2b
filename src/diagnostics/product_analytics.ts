import { appBuildTimeSettings } from '../kernel/build_time_settings'
import type { DependencyGetter } from '../kernel/scope'
import { SynchronousStorage } from '../platform/synchronous_storage'

type Simple = string | number | boolean | null | undefined
export type AnalyticsProperties = Readonly<
  Record<string, Simple | readonly Simple[] | Readonly<Record<string, Simple>>>
>

/** Third-party service for product analytics. */
export abstract class ProductAnalytics {
  abstract track(name: string, properties: AnalyticsProperties): void
  abstract identify(userId: string): void
  abstract setUserProperties(properties: AnalyticsProperties): void
  abstract setUserPropertiesOnce(properties: AnalyticsProperties): void
  abstract reset(): void
}

/** Keeps the latest analytics calls in memory. Used if no analytics service is configured. */
export class InMemoryProductAnalytics extends ProductAnalytics {
  readonly calls: { call: string; name?: string; properties?: AnalyticsProperties }[] = []

  track(name: string, properties: AnalyticsProperties): void {
    this.#record({ call: 'track', name, properties })
  }
  identify(userId: string): void {
    this.#record({ call: 'identify', name: userId })
  }
  setUserProperties(properties: AnalyticsProperties): void {
    this.#record({ call: 'setUserProperties', properties })
  }
  setUserPropertiesOnce(properties: AnalyticsProperties): void {
    this.#record({ call: 'setUserPropertiesOnce', properties })
  }
  reset(): void {
    this.#record({ call: 'reset' })
  }

  #record(call: (typeof this.calls)[number]): void {
    this.calls.push(call)
    if (this.calls.length > 200) this.calls.shift()
  }
}

type Client = typeof import('mixpanel-browser')['default']

/**
 * Loads the package without its session recorder, which is most of its size. The package has no type declarations for
 * this entry point, so the type is set here.
 */
const loadClient = () =>
  import('mixpanel-browser/src/loaders/loader-module-core') as unknown as Promise<{ readonly default: Client }>

/** Prefixes of the service's keys in `localStorage`: the user's ID, and unsent events with their name and email. */
const storedKeyPrefixes = ['mp_', '__mpq_']

/** Loads the service's code at the first call. The calls run in order as soon as it is loaded. */
class MixpanelAnalytics extends ProductAnalytics {
  #client: Promise<Client> | undefined

  constructor(private readonly storage: SynchronousStorage) {
    super()
  }

  track(name: string, properties: AnalyticsProperties): void {
    this.#run(client => client.track(name, properties))
  }
  identify(userId: string): void {
    this.#run(client => client.identify(userId))
  }
  setUserProperties(properties: AnalyticsProperties): void {
    this.#run(client => client.people.set(properties))
  }
  setUserPropertiesOnce(properties: AnalyticsProperties): void {
    this.#run(client => client.people.set_once(properties))
  }
  reset(): void {
    if (this.#client) this.#run(client => client.reset())
    // Don't load the service's code only for this.
    else for (const prefix of storedKeyPrefixes) this.storage.clear(prefix)
  }

  #run(call: (client: Client) => void): void {
    this.#client ??= loadClient().then(({ default: client }) => {
      client.init(appBuildTimeSettings.mixPannelToken, {
        track_pageview: false,
        autocapture: false,
        persistence: 'localStorage',
      })
      return client
    })
    // Ignore all errors, since analytics are optional.
    this.#client.then(call).catch(() => {})
  }
}

export function createProductAnalytics(get: DependencyGetter): ProductAnalytics {
  if (!appBuildTimeSettings.mixPannelToken) return new InMemoryProductAnalytics()
  return new MixpanelAnalytics(get(SynchronousStorage))
}
