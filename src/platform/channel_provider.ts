/** What the app asks of the program around its web view, and what that program tells it. */
export type Method =
  | 'breadCrumb'
  | 'checkInitialDeepLink'
  | 'clearBadgeNumber'
  | 'clearDeepLink'
  | 'getFreeStorageSpace'
  | 'getUserRegion'
  | 'handleDeepLink'
  | 'inAppMessage'
  | 'openCardForm'
  | 'receivePush'
  | 'refreshCameras'

/** The object that the program around the web view puts into the page. */
export interface Host {
  invoke(method: Method, argument?: unknown): Promise<unknown>
  onCall?: (method: string, argument?: unknown) => void
}

export interface ChannelHandler {
  readonly method: Method
  handle(argument: string | undefined): void
}

/** The one two-way link to the program around the web view. In a plain browser the browser's own abilities answer. */
export class ChannelProvider {
  readonly #handlers: ChannelHandler[] = []

  constructor(
    private readonly host: Host,
    private readonly onCall: (method: string, argument: string | undefined) => void,
  ) {
    host.onCall = (method, argument) => this.#receive(method, argument)
  }

  /** Handlers of the same method are all called, in the order in which they came. */
  addHandler(handler: ChannelHandler): () => void {
    if (!this.#handlers.includes(handler)) this.#handlers.push(handler)
    return () => {
      const at = this.#handlers.indexOf(handler)
      if (at >= 0) this.#handlers.splice(at, 1)
    }
  }

  async checkInitialDeepLink(): Promise<boolean> {
    return (await this.host.invoke('checkInitialDeepLink')) === true
  }

  async clearDeepLink(): Promise<void> {
    await this.host.invoke('clearDeepLink')
  }

  async clearBadgeNumber(): Promise<void> {
    await this.host.invoke('clearBadgeNumber')
  }

  /** In megabytes. */
  async getFreeStorageSpace(): Promise<number> {
    return Number(await this.host.invoke('getFreeStorageSpace'))
  }

  async getUserRegion(): Promise<string | undefined> {
    const region = await this.host.invoke('getUserRegion')
    return typeof region === 'string' && region !== '' ? region : undefined
  }

  /**
   * Shows the cloud's card form in a web view of its own, whose storage holds the entries as long as it is open. Gives how
   * it ended, and undefined where the page has to show the form itself.
   */
  openCardForm(url: string, entries: Readonly<Record<string, string>>): Promise<unknown> {
    return this.host.invoke('openCardForm', { url, entries })
  }

  #receive(method: string, argument: unknown): void {
    const text = argument === undefined || argument === null ? undefined : toText(argument)
    this.onCall(method, text)
    for (const handler of [...this.#handlers]) if (handler.method === method) handler.handle(text)
  }
}

function toText(argument: unknown): string {
  return typeof argument === 'string' ? argument : JSON.stringify(argument)
}

export function findHost(): Host {
  return (globalThis as { quarrowHost?: Host }).quarrowHost ?? browserHost
}

const browserHost: Host = {
  async invoke(method) {
    switch (method) {
      case 'clearBadgeNumber':
        return navigator.clearAppBadge?.()
      case 'getFreeStorageSpace': {
        const { quota = 0, usage = 0 } = await navigator.storage.estimate()
        return (quota - usage) / 1024 ** 2
      }
      case 'getUserRegion':
        return new Intl.Locale(navigator.language).region
      default:
        return undefined
    }
  },
}
