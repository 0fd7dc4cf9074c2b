/** Undefined when the user has put the question aside. */
export type PermissionStatus = 'granted' | 'denied' | undefined

/** The phone's leave to show notifications. */
export abstract class NotificationPermission {
  abstract readonly isGranted: boolean
  /** The user hasn't answered yet. */
  abstract readonly isOpen: boolean
  /** Asks the user, unless they have answered for good. Only to be called at a tap: else Firefox and Safari keep silent. */
  abstract request(): Promise<PermissionStatus>
}

export class BrowserNotificationPermission extends NotificationPermission {
  get isGranted(): boolean {
    return globalThis.Notification?.permission === 'granted'
  }

  get isOpen(): boolean {
    return globalThis.Notification?.permission === 'default'
  }

  async request(): Promise<PermissionStatus> {
    // Some web views, and Safari on iPhones, show none.
    if (!('Notification' in globalThis)) return 'denied'
    const answer = await Notification.requestPermission()
    return answer === 'default' ? undefined : answer
  }
}
