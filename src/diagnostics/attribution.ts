import { AppLogger } from './app_logger'

/** The outside service that learns which campaign brought the user. */
export abstract class AttributionClient {
  abstract start(): Promise<void>
  abstract logEvent(name: string): void
}

/** It only exists around a phone's web view. */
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
