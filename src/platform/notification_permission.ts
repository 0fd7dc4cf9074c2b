export type PermissionStatus = 'granted' | 'denied'

/** The phone's leave to show notifications. */
export abstract class NotificationPermission {
  abstract readonly isGranted: boolean
  /** The user hasn't answered yet. */
  abstract readonly isOpen: boolean
  /** Asks the user, unless they have answered for good. */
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
    return (await globalThis.Notification?.requestPermission()) === 'granted' ? 'granted' : 'denied'
  }
}
