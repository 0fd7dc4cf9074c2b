import { settings } from '../kernel/settings'

type Simple = string | number | boolean | null | undefined
export type Properties = Readonly<Record<string, Simple | readonly Simple[] | Readonly<Record<string, Simple>>>>

/** The outside service that learns how the app is used. */
export abstract class ProductAnalytics {
  abstract track(name: string, properties: Properties): void
  abstract identify(userId: string): void
  abstract setUserProperties(properties: Properties): void
  abstract setUserPropertiesOnce(properties: Properties): void
  abstract reset(): void
}

/** Stands in where no service is set up: keeps the latest calls in memory. */
export class RecordingProductAnalytics extends ProductAnalytics {
  readonly calls: { call: string; name?: string; properties?: Properties }[] = []

  track(name: string, properties: Properties): void {
    this.#record({ call: 'track', name, properties })
  }
  identify(userId: string): void {
    this.#record({ call: 'identify', name: userId })
  }
  setUserProperties(properties: Properties): void {
    this.#record({ call: 'setUserProperties', properties })
  }
  setUserPropertiesOnce(properties: Properties): void {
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

/** Without its recorder of screens, which is most of the package. The types of this part leave out what it exports. */
const loadClient = () =>
  import('mixpanel-browser/src/loaders/loader-module-core') as unknown as Promise<{ readonly default: Client }>

/** The real service's client loads at the first call; what is asked meanwhile is done in order when it is there. */
class MixpanelAnalytics extends ProductAnalytics {
  #client: Promise<Client> | undefined

  track(name: string, properties: Properties): void {
    this.#run(client => client.track(name, properties))
  }
  identify(userId: string): void {
    this.#run(client => client.identify(userId))
  }
  setUserProperties(properties: Properties): void {
    this.#run(client => client.people.set(properties))
  }
  setUserPropertiesOnce(properties: Properties): void {
    this.#run(client => client.people.set_once(properties))
  }
  reset(): void {
    this.#run(client => client.reset())
  }

  #run(call: (client: Client) => void): void {
    this.#client ??= loadClient().then(({ default: client }) => {
      client.init(settings.mixPannelToken, { track_pageview: false, autocapture: false })
      return client
    })
    // Usage figures are never worth an error, not even a failed load of this client.
    this.#client.then(call).catch(() => {})
  }
}

export function createProductAnalytics(): ProductAnalytics {
  return settings.mixPannelToken ? new MixpanelAnalytics() : new RecordingProductAnalytics()
}
