import * as z from 'zod/mini'
import { AppLogger } from '../../diagnostics/app_logger'
import { inApp } from '../../kernel/scope'
import { settings } from '../../kernel/settings'
import type { Value } from '../../kernel/state'
import { ChannelProvider, hostCall } from '../../platform/channel_provider'
import { Choices, phoneChoice } from '../../storage/choices'

const proxyAddress = phoneChoice('support_chat_proxy_address', z.string(), '')

/** From then on all that goes to that service takes the way over "host:port"; an empty address ends it. A page can't. */
const routeThrough = hostCall<{ readonly url: string; readonly proxy: string }, boolean>(
  'routeThrough',
  z.catch(z.boolean(), false),
  () => false,
)

/** Leads the chat's traffic through a proxy, where somebody reads along who looks for a fault. */
export class ChatProxy {
  static readonly provided = inApp(get => new ChatProxy(get(ChannelProvider), get(Choices)))

  constructor(
    private readonly channel: Pick<ChannelProvider, 'call'>,
    private readonly choices: Choices,
  ) {}

  /** Empty when there is none. */
  get address(): Value<string> {
    return this.choices.of(proxyAddress)
  }

  set(address: string): Promise<boolean> {
    this.choices.set(proxyAddress, address)
    return this.apply()
  }

  /** For the first connection of a start. */
  async applyStored(): Promise<void> {
    if (this.address.value) await this.apply()
  }

  /** Gives whether the program around the web view can do it. */
  async apply(): Promise<boolean> {
    try {
      return await this.channel.call(routeThrough, { url: settings.supportChatUrl, proxy: this.address.value })
    } catch (error) {
      AppLogger.i(`The chat goes without its proxy: ${error}`)
      return false
    }
  }
}
