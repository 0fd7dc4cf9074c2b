import * as z from 'zod/mini'

/** The object that the program around the web view puts into the page. */
export interface Host {
  /** Answers with nothing what it doesn't know. */
  invoke(method: string, argument?: unknown): Promise<unknown>
  onCall?: (method: string, argument?: unknown) => void
}

/**
 * Something that the program around the web view can be asked for. A feature writes its own beside its code:
 * `const openCardForm = hostCall('openCardForm', z.nullish(CardResult), (argument: CardForm) => openInBrowser(argument))`
 */
export interface HostCall<Argument, Answer> {
  readonly method: string
  readonly answer: z.ZodMiniType<Answer>
  /** Answers in a plain browser. */
  readonly inBrowser: (argument: Argument) => Answer | Promise<Answer>
}

export function hostCall<Argument, Answer>(
  method: string,
  answer: z.ZodMiniType<Answer>,
  inBrowser: HostCall<Argument, Answer>['inBrowser'],
): HostCall<Argument, Answer> {
  return { method, answer, inBrowser }
}

/** Hears what that program tells under one name, such as `handleDeepLink`. */
export interface ChannelHandler {
  readonly method: string
  /** What it hears is the user's own business: the log doesn't get it. */
  readonly isPrivate?: boolean
  handle(argument: string | undefined): void
}

const checkInitialDeepLink = hostCall<void, unknown>('checkInitialDeepLink', z.unknown(), () => false)
const clearDeepLink = hostCall<void, unknown>('clearDeepLink', z.unknown(), () => {})
const clearBadgeNumber = hostCall<void, unknown>('clearBadgeNumber', z.unknown(), () => navigator.clearAppBadge?.())
const getUserRegion = hostCall<void, unknown>(
  'getUserRegion',
  z.unknown(),
  () => new Intl.Locale(navigator.language).region,
)
const openCardForm = hostCall<{ url: string; entries: Readonly<Record<string, string>> }, unknown>(
  'openCardForm',
  z.unknown(),
  () => undefined,
)
const getFreeStorageSpace = hostCall<void, number>('getFreeStorageSpace', z.number(), async () => {
  const { quota = 0, usage = 0 } = await navigator.storage.estimate()
  return (quota - usage) / 1024 ** 2
})

/** The one two-way link to the program around the web view. In a plain browser the browser's own abilities answer. */
export class ChannelProvider {
  readonly #handlers: ChannelHandler[] = []

  constructor(
    private readonly host: Host | undefined,
    private readonly onCall: (method: string, argument: string | undefined) => void,
  ) {
    if (host) host.onCall = (method, argument) => this.#receive(method, argument)
  }

  /** Fails when the program around the web view does, or answers something that makes no sense. */
  async call<Argument, Answer>(
    { method, answer, inBrowser }: HostCall<Argument, Answer>,
    ...[argument]: [Argument] extends [void] ? [] : [argument: Argument]
  ): Promise<Answer> {
    if (!this.host) return inBrowser(argument as Argument)
    return z.parse(answer, await this.host.invoke(method, argument))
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
    return (await this.call(checkInitialDeepLink)) === true
  }

  async clearDeepLink(): Promise<void> {
    await this.call(clearDeepLink)
  }

  async clearBadgeNumber(): Promise<void> {
    await this.call(clearBadgeNumber)
  }

  /** In megabytes. */
  getFreeStorageSpace(): Promise<number> {
    return this.call(getFreeStorageSpace)
  }

  async getUserRegion(): Promise<string | undefined> {
    const region = await this.call(getUserRegion)
    return typeof region === 'string' && region !== '' ? region : undefined
  }

  /**
   * Shows the cloud's card form in a web view of its own, whose storage holds the entries as long as it is open. Gives how
   * it ended, and undefined where the page has to show the form itself.
   */
  openCardForm(url: string, entries: Readonly<Record<string, string>>): Promise<unknown> {
    return this.call(openCardForm, { url, entries })
  }

  #receive(method: string, argument: unknown): void {
    const text = argument === undefined || argument === null ? undefined : toText(argument)
    const hearing = this.#handlers.filter(handler => handler.method === method)
    if (!hearing.some(({ isPrivate }) => isPrivate)) this.onCall(method, text)
    for (const handler of hearing) handler.handle(text)
  }
}

function toText(argument: unknown): string {
  return typeof argument === 'string' ? argument : JSON.stringify(argument)
}

/** None in a plain browser. */
export function findHost(): Host | undefined {
  return (globalThis as { quarrowHost?: Host }).quarrowHost
}
