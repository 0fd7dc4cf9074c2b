import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import type { DependencyGetter } from '../../kernel/scope'
import { notificationUrlScheme } from './deep_link_handler'

/** A link in a notification from the server: to one photo, the photos of a period, or a camera's live view. */
export interface PushNotificationLink {
  readonly kind: 'photo' | 'photos' | 'liveView'
  readonly deviceId: string
  readonly guid: string
  /** When the first and the last photo were taken, in the server's format. */
  readonly from: string | undefined
  readonly until: string | undefined
  readonly hasRecognitions: boolean
}

/** Parses a link from a notification. Undefined for other links, and if the device ID is invalid. */
export function parsePushNotificationLink({
  protocol,
  hostname,
  pathname,
  searchParams,
}: Pick<URL, 'protocol' | 'hostname' | 'pathname' | 'searchParams'>): PushNotificationLink | undefined {
  // Chromium before 130 and Firefox before 122 only know the host of web links. For other links, the path contains it.
  const [host = '', ...path] = `${hostname}${pathname}`.replace(/^\/\//, '').split('/')
  const target = host.toLowerCase()
  const deviceId = decoded(path.at(-1) ?? '')
  if (protocol !== notificationUrlScheme || !deviceId || !['media', 'gallery', 'liveview'].includes(target))
    return undefined
  const guid = searchParams.get('imageGuid') ?? ''
  return {
    kind: target === 'liveview' ? 'liveView' : guid ? 'photo' : 'photos',
    deviceId,
    guid,
    from: timeIn(searchParams.get('minCreatedDatetime')),
    until: timeIn(searchParams.get('maxCreatedDatetime')),
    hasRecognitions: searchParams.get('hasRecognitions') === 'true',
  }
}

function decoded(part: string): string {
  try {
    return decodeURIComponent(part)
  } catch {
    return ''
  }
}

/**
 * Restores the plus sign of time zones east of UTC. If the sender didn't encode the plus sign, the URL parser turns it
 * into a space.
 */
const timeIn = (text: string | null) => text?.replace(' ', '+')

/**
 * Returns a function that parses one kind of notification link, for use as the `find` function of a `DeepLinkHandler`.
 */
export function createPushNotificationLinkParser(
  kind: PushNotificationLink['kind'],
): (url: URL) => PushNotificationLink | undefined {
  return url => {
    const link = parsePushNotificationLink(url)
    return link?.kind === kind ? link : undefined
  }
}

export function trackPushNotificationOpened(
  get: DependencyGetter,
  { kind, hasRecognitions }: PushNotificationLink,
): void {
  const name = hasRecognitions ? 'Rack Alert Notification' : 'Push Notification'
  get(AnalyticsUseCase).track(kind === 'photos' ? `${name}_Camera and Date Filter` : name)
}
