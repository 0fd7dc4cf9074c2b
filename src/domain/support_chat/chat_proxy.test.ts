import { expect, it, vi } from 'vitest'
import { ChannelProvider } from '../../platform/channel_provider'
import { MemoryPreferences } from '../../platform/preferences'
import { choicesInMemory } from '../../storage/choices_in_memory'
import { ChatProxy } from './chat_proxy'

it('is available only in the native app, and is applied again after a restart', async () => {
  expect(await new ChatProxy(new ChannelProvider(undefined, () => {}), choicesInMemory()).apply()).toBe(false)
  const invoke = vi.fn(async () => true)
  const channel = new ChannelProvider({ invoke }, () => {})
  const preferences = new MemoryPreferences()
  const proxy = new ChatProxy(channel, choicesInMemory(preferences))
  await proxy.applyStored()
  expect(invoke).not.toHaveBeenCalled()
  expect(await proxy.set('10.0.0.2:8888')).toBe(true)
  invoke.mockClear()
  await new ChatProxy(channel, choicesInMemory(preferences)).applyStored()
  expect(invoke).toHaveBeenCalledExactlyOnceWith('routeThrough', expect.objectContaining({ proxy: '10.0.0.2:8888' }))
})
