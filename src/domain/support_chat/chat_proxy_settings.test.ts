import { expect, it, vi } from 'vitest'
import { ChannelProvider } from '../../platform/native_app_bridge'
import { InMemorySynchronousStorage } from '../../platform/synchronous_storage'
import { createInMemoryPreferenceStore } from '../../storage/in_memory_preference_store'
import { ChatProxySettings } from './chat_proxy_settings'

it('is available only in the native app, and is applied again after a restart', async () => {
  expect(
    await new ChatProxySettings(new ChannelProvider(undefined, () => {}), createInMemoryPreferenceStore()).apply(),
  ).toBe(false)
  const invoke = vi.fn(async () => true)
  const channel = new ChannelProvider({ invoke }, () => {})
  const storage = new InMemorySynchronousStorage()
  const proxy = new ChatProxySettings(channel, createInMemoryPreferenceStore(storage))
  await proxy.applyStored()
  expect(invoke).not.toHaveBeenCalled()
  expect(await proxy.set('10.0.0.2:8888')).toBe(true)
  invoke.mockClear()
  await new ChatProxySettings(channel, createInMemoryPreferenceStore(storage)).applyStored()
  expect(invoke).toHaveBeenCalledExactlyOnceWith('routeThrough', expect.objectContaining({ proxy: '10.0.0.2:8888' }))
})
