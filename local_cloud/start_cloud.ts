import type { Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { Cloud } from './cloud'
import { findRoutes } from './routes'
import { serve } from './server'
import { serveSockets } from './sockets'

/** Ports to listen on; 0 picks a free one. */
interface Ports {
  readonly cloud: number
  readonly media: number
}

/**
 * Starts a local cloud: a mock of the vendor's server and its media host. Each one has its own data, so several can run
 * at the same time.
 */
export async function startCloud(ports: Ports = { cloud: 0, media: 0 }) {
  const routes = await findRoutes()
  const cloud = new Cloud()
  const media = await serve(ports.media, cloud, routes.media)
  cloud.mediaPort = portOf(media)
  const main = await serve(ports.cloud, cloud, routes.main).catch(error => {
    media.close()
    throw error
  })
  await serveSockets(main, cloud)
  const url = `http://127.0.0.1:${portOf(main)}`
  return {
    url,
    /**
     * Sends a control request, which simulates something that no user can do, such as letting days pass. Rejects if the
     * request fails.
     */
    control: async (method: string, path: string, body?: unknown): Promise<Response> => {
      const init = { method, headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(body) ?? null }
      const response = await fetch(`${url}/control/${path}`, init)
      if (!response.ok) throw new Error(`local cloud: ${response.status} for ${path}`)
      return response
    },
    mediaUrl: `http://127.0.0.1:${cloud.mediaPort}`,
    stop: () => {
      cloud.stop()
      for (const server of [main, media]) {
        server.close()
        server.closeAllConnections()
      }
    },
  }
}

export type LocalCloud = Awaited<ReturnType<typeof startCloud>>

const portOf = (server: Server) => (server.address() as AddressInfo).port
