import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import type { Get } from '../../kernel/scope'
import { messageScheme } from './app_link'

/** What the cloud sends with a notification: one photo, the photos of a while, or a camera that can be watched. */
export interface PushLink {
  readonly kind: 'photo' | 'photos' | 'liveView'
  readonly deviceId: string
  readonly guid: string
  /** When the first and the last of several photos were taken, as the cloud writes it. */
  readonly from: string | undefined
  readonly until: string | undefined
  readonly hasRecognitions: boolean
}

/** Undefined for other links. Of a torn one the device or the photo is missing: nobody knows that one either. */
export function readPushLink({ protocol, hostname, pathname, searchParams }: URL): PushLink | undefined {
  const place = hostname.toLowerCase()
  const deviceId = decoded(pathname.split('/').at(-1) ?? '')
  if (protocol !== messageScheme || !deviceId || !['media', 'gallery', 'liveview'].includes(place)) return undefined
  const guid = searchParams.get('imageGuid') ?? ''
  return {
    kind: place === 'liveview' ? 'liveView' : guid ? 'photo' : 'photos',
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

/** East of Greenwich there is a plus in it, which reads as a blank when the sender hasn't encoded it. */
const timeIn = (text: string | null) => text?.replace(' ', '+')

/** For the `find` of a link: those of one kind. */
export function readPushLinkTo(kind: PushLink['kind']): (url: URL) => PushLink | undefined {
  return url => {
    const link = readPushLink(url)
    return link?.kind === kind ? link : undefined
  }
}

export function trackPushOpening(get: Get, { kind, hasRecognitions }: PushLink): void {
  const name = hasRecognitions ? 'Rack Alert Notification' : 'Push Notification'
  get(AnalyticsUseCase).track(kind === 'photos' ? `${name}_Camera and Date Filter` : name)
}
