import { AppLogger } from './app_logger'

/** Third-party service that finds out which advertising campaign has led to an installation. */
export abstract class InstallAttributionClient {
  abstract start(): Promise<void>
  abstract logEvent(name: string): void
}

/** Replaces the attribution service in browsers, where it doesn't exist. Only records the events in memory. */
export class InMemoryInstallAttributionClient extends InstallAttributionClient {
  readonly events: string[] = []

  async start(): Promise<void> {}

  logEvent(name: string): void {
    this.events.push(name)
  }
}

export async function startInstallAttribution(client: InstallAttributionClient): Promise<void> {
  try {
    await client.start()
    client.logEvent('Appsflyer Init')
  } catch (error) {
    AppLogger.e('An error occured while Appsflyer Initializing proccess ', error)
  }
}
