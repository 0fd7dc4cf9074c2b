import * as z from 'zod/mini'
import { AppLogger } from '../../diagnostics/app_logger'
import { appBuildTimeSettings } from '../../kernel/build_time_settings'
import { provideWhileAppIsOpen } from '../../kernel/scope'
import type { ObservableValue } from '../../kernel/state'
import { ChannelProvider, defineNativeAppMethod } from '../../platform/native_app_bridge'
import { definePreferenceForAllUsers, PreferenceStore } from '../../storage/preference_store'

const proxyAddress = definePreferenceForAllUsers('support_chat_proxy_address', z.string(), '')

/**
 * Asks the native app to route all traffic to `url` through a proxy ("host:port"). An empty address turns the proxy
 * off. Resolves to false in a normal browser, where a web page can't set a proxy.
 */
const routeThrough = defineNativeAppMethod<{ readonly url: string; readonly proxy: string }, boolean>(
  'routeThrough',
  z.catch(z.boolean(), false),
  () => false,
)

/** Routes the chat's traffic through a proxy, where developers can inspect it. */
export class ChatProxySettings {
  static readonly provided = provideWhileAppIsOpen(
    get => new ChatProxySettings(get(ChannelProvider), get(PreferenceStore)),
  )

  constructor(
    private readonly channel: Pick<ChannelProvider, 'call'>,
    private readonly preferences: PreferenceStore,
  ) {}

  /** Address of the proxy. Empty if none is set. */
  get address(): ObservableValue<string> {
    return this.preferences.of(proxyAddress)
  }

  set(address: string): Promise<boolean> {
    this.preferences.set(proxyAddress, address)
    return this.apply()
  }

  /** Applies the stored proxy, if there is one. Call this before connecting. */
  async applyStored(): Promise<void> {
    if (this.address.value) await this.apply()
  }

  /** Routes the chat's traffic through the current proxy. Resolves to whether the native app supports this. */
  async apply(): Promise<boolean> {
    try {
      return await this.channel.call(routeThrough, {
        url: appBuildTimeSettings.supportChatUrl,
        proxy: this.address.value,
      })
    } catch (error) {
      AppLogger.i(`Failed to set the chat’s proxy: ${error}`)
      return false
    }
  }
}
