import type { Properties } from './product_analytics'

/** The outside service that brings push messages, and takes events of its own to decide on them. */
export abstract class PushChannel {
  abstract setNamedUser(name: string): void
  abstract track(name: string, properties: Properties): void
  abstract setNotificationsEnabled(isEnabled: boolean): void
  abstract reset(): void
}

/** A browser has no such channel; this one remembers what it was told. */
export class RecordingPushChannel extends PushChannel {
  namedUser: string | undefined
  areNotificationsEnabled = true
  readonly events: { name: string; properties: Properties }[] = []

  setNamedUser(name: string): void {
    this.namedUser = name
  }
  track(name: string, properties: Properties): void {
    this.events.push({ name, properties })
  }
  setNotificationsEnabled(isEnabled: boolean): void {
    this.areNotificationsEnabled = isEnabled
  }
  reset(): void {
    this.namedUser = undefined
  }
}
