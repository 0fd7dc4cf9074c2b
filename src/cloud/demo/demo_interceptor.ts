import { AppLogger } from '../../diagnostics/app_logger'
import { AppFailure } from '../../kernel/failure'
import type { CloudRequest, CloudResponse, HttpInterceptor } from '../http_client'
import { type DemoServerEndpoint, demoServerEndpoints } from './demo_server_endpoints'
import { forgetDemoDeviceSettings } from './demo_settings'

/** Simulates the response time of a good connection. */
const answerDelayMs = 500

const notSupported: CloudResponse = {
  status: 500,
  headers: new Headers({ 'Content-Type': 'application/json' }),
  text: '{"errors":[{"code":"NotSupportedInDemoMode"}]}',
}

/**
 * Returns prepared responses in demo mode, instead of sending the requests to our server. Changes aren't stored, except
 * for camera settings, which last until the demo ends.
 */
class DemoInterceptor implements HttpInterceptor {
  constructor(private readonly routes: readonly DemoServerEndpoint[]) {}

  async onRequest(request: CloudRequest): Promise<CloudResponse> {
    await delay(answerDelayMs, request.signal)
    const route = this.#routeOf(request)
    AppLogger.d(`Demo Mode Uses: ${route ? `${route.method} ${route.path}` : null}`)
    return route?.answer(request) ?? notSupported
  }

  #routeOf({ method, url: { pathname } }: CloudRequest): DemoServerEndpoint | undefined {
    const routes = this.routes.filter(route => route.method === method)
    return (
      routes.find(route => !route.isPrefix && route.path === pathname) ??
      routes.find(route => route.isPrefix && pathname.startsWith(route.path) && pathname !== route.path)
    )
  }
}

/**
 * Creates the object that responds to the app's requests in demo mode. Import this file dynamically, since signed-in
 * users don't need the demo data.
 */
export function createDemoRequestInterceptor(): DemoInterceptor {
  forgetDemoDeviceSettings()
  return new DemoInterceptor(demoServerEndpoints)
}

function delay(ms: number, signal: AbortSignal | undefined): Promise<void> {
  return new Promise((resolve, reject) => {
    const cancel = () => {
      clearTimeout(timer)
      reject(new AppFailure('cancelled', 'A request of the demo was cancelled'))
    }
    const timer = setTimeout(() => {
      signal?.removeEventListener('abort', cancel)
      resolve()
    }, ms)
    if (signal?.aborted) cancel()
    else signal?.addEventListener('abort', cancel, { once: true })
  })
}
