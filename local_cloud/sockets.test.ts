import { once } from 'node:events'
import { expect, it } from 'vitest'
import { WebSocket } from 'ws'
import { startCloud } from './start_cloud'

it('passes a WebSocket to the handler for its path, and refuses unknown paths', async () => {
  const cloud = await startCloud()
  const statusOf = async (path: string) => {
    const socket = new WebSocket(cloud.url.replace('http', 'ws') + path)
    const [, { statusCode }] = await once(socket, 'unexpected-response')
    return statusCode
  }
  // The path "/" exists: it belongs to live view, which refuses requests without a signature.
  expect([await statusOf('/'), await statusOf('/nobody')]).toEqual([403, 404])
  cloud.stop()
})
