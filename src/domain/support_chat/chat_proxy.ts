import * as z from 'zod/mini'
import { AppLogger } from '../../diagnostics/app_logger'
import { appScoped } from '../../kernel/scope'
import { buildSettings } from '../../kernel/settings'
import type { ReadonlyValue } from '../../kernel/state'
import { ChannelProvider, nativeCall } from '../../platform/channel_provider'
import { Choices, phoneWideChoice } from '../../storage/choices'

const proxyAddress = phoneWideChoice('support_chat_proxy_address', z.string(), '')

/**
 * Asks the native app to route all traffic to `url` through a proxy ("host:port"). An empty address turns the proxy
 * off. Resolves to false in a normal browser, where a web page can't set a proxy.
 */
const routeThrough = nativeCall<{ readonly url: string; readonly proxy: string }, boolean>(
  'routeThrough',
  z.catch(z.boolean(), false),
  () => false,
)

/** Routes the chat's traffic through a proxy, where developers can inspect it. */
export class ChatProxy {
  static readonly provided = appScoped(get => new ChatProxy(get(ChannelProvider), get(Choices)))

  constructor(
    private readonly channel: Pick<ChannelProvider, 'call'>,
    private readonly choices: Choices,
  ) {}

  /** Address of the proxy. Empty if none is set. */
  get address(): ReadonlyValue<string> {
    return this.choices.of(proxyAddress)
  }

  set(address: string): Promise<boolean> {
    this.choices.set(proxyAddress, address)
    return this.apply()
  }

  /** Applies the stored proxy, if there is one. Call this before connecting. */
  async applyStored(): Promise<void> {
    if (this.address.value) await this.apply()
  }

  /** Routes the chat's traffic through the current proxy. Resolves to whether the native app supports this. */
  async apply(): Promise<boolean> {
    try {
      return await this.channel.call(routeThrough, { url: buildSettings.supportChatUrl, proxy: this.address.value })
    } catch (error) {
      AppLogger.i(`Failed to set the chat’s proxy: ${error}`)
      return false
    }
  }
}
