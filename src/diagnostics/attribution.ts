import { AppLogger } from './app_logger'

/** Third-party service that attributes installations to campaigns. */
export abstract class AttributionClient {
  abstract start(): Promise<void>
  abstract logEvent(name: string): void
}

/** Used in browsers, where the service doesn't exist. Records the events. */
export class RecordingAttributionClient extends AttributionClient {
  readonly events: string[] = []

  async start(): Promise<void> {}

  logEvent(name: string): void {
    this.events.push(name)
  }
}

export async function initAttribution(client: AttributionClient): Promise<void> {
  try {
    await client.start()
    client.logEvent('Appsflyer Init')
  } catch (error) {
    AppLogger.e('An error occured while Appsflyer Initializing proccess ', error)
  }
}
