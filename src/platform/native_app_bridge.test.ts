import { expect, it, vi } from 'vitest'
import * as z from 'zod/mini'
import { ChannelProvider, defineNativeAppMethod, type NativeAppBridge } from './native_app_bridge'

const openCardForm = defineNativeAppMethod(
  'openCardForm',
  z.object({ token: z.string() }),
  ({ amount }: { amount: number }) => ({
    token: `browser ${amount}`,
  }),
)

it('passes a call to the native app, or to the browser if there is none', async () => {
  const invoke = vi.fn(async (): Promise<unknown> => ({ token: 'host' }))
  const channel = new ChannelProvider({ invoke }, () => {})
  expect(await channel.call(openCardForm, { amount: 5 })).toEqual({ token: 'host' })
  expect(invoke).toHaveBeenCalledWith('openCardForm', { amount: 5 })
  invoke.mockResolvedValue(undefined)
  await expect(channel.call(openCardForm, { amount: 5 })).rejects.toThrow()
  expect(await new ChannelProvider(undefined, () => {}).call(openCardForm, { amount: 7 })).toEqual({
    token: 'browser 7',
  })
})

it('leaves the card form to the page if the native app fails to open it', async () => {
  const channel = new ChannelProvider({ invoke: () => Promise.reject(new Error('no web view')) }, () => {})
  expect(await channel.openCardForm('https://bank.example', {})).toBeUndefined()
})

it('calls each handler of a method once', () => {
  const host: NativeAppBridge = { invoke: async () => undefined }
  const channel = new ChannelProvider(host, () => {})
  const [first, second] = [vi.fn(), vi.fn()]
  const handler = { method: 'chat', handle: first }
  for (const each of [handler, handler, { method: 'chat', handle: second }]) channel.addHandler(each)
  host.onCall?.('chat', { text: 'hello' })
  host.onCall?.('other')
  expect([first.mock.calls, second.mock.calls]).toEqual([[['{"text":"hello"}']], [['{"text":"hello"}']]])
})
