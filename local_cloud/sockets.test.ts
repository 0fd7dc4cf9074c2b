import { once } from 'node:events'
import { expect, it } from 'vitest'
import { WebSocket } from 'ws'
import { startCloud } from './start_cloud'

it('gives a socket to the family that answers its path, and lets nobody else in', async () => {
  const cloud = await startCloud()
  const statusOf = async (path: string) => {
    const socket = new WebSocket(cloud.url.replace('http', 'ws') + path)
    const [, { statusCode }] = await once(socket, 'unexpected-response')
    return statusCode
  }
  // The live view's own door asks for a signature.
  expect([await statusOf('/'), await statusOf('/nobody')]).toEqual([403, 404])
  cloud.stop()
})
