/*
 * Sorts the address of a tapped message link into four cases, tried in order: one that parses as a
 * message link, one that the app itself handles, one with a known external scheme, and the rest,
 * which show an error. In the first case the camera or photo is looked up asynchronously before
 * its route is pushed, and a failure there shows the same text as an unknown address.
 */
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { Gatekeeper } from '../../diagnostics/feature_flags/gatekeeper'
import { findCameraFromDeepLink } from '../../domain/devices/camera_from_deep_link'
import { loadPhotoFromDeepLink } from '../../domain/gallery/linked_photo'
import { isLinkThatOpensApp, notificationUrlScheme } from '../../domain/home/deep_link_handler'
import { type MessageLinkTarget, parseMessageLink } from '../../domain/messages/local_message_model'
import { commonTexts } from '../../kernel/common_texts'
import { Feedback } from '../../kernel/feedback'
import { useDependencyGetter } from '../../kernel/page_context'
import { Router } from '../../kernel/router'
import type { DependencyGetter } from '../../kernel/scope'
import { openDeepLinkFromMessage } from '../../platform/incoming_links'
import { openExternalLink } from '../../widgets/touch/open_external_link'
import { mediaFromLinkRoute } from '../media_details/media_details_routes'
import { deviceSettingsRoute } from '../settings/settings_routes'

/** Returns a function that opens a link of a message, within the app or outside of it. */
export function useMessageLinkOpener(): (address: string) => void {
  const get = useDependencyGetter()
  return address => {
    const link = parseMessageLink(address, get(Gatekeeper).isOn('oldFileManagerApi'))
    // Nothing awaits this promise, so a failed lookup has to be caught here to reach the user.
    if (link) open(get, link).catch(error => get(Feedback).showFailure(error, commonTexts.linkFailed))
    else if (isAppLink(address)) openDeepLinkFromMessage(address)
    else if (externalSchemes.test(address)) void openExternalLink(get(Feedback), address)
    else get(Feedback).showMessage(commonTexts.linkFailed, { type: 'error', staticText: true })
  }
}

/** Links that are opened outside of the app: web pages, email, calls and text messages. */
const externalSchemes = /^(https?|mailto|tel|sms):/i

function isAppLink(address: string): boolean {
  // The URL constructor throws on an address that it can't parse, such as `photo/5` without a
  // base, so that case becomes undefined and doesn't count as an app link.
  const url = URL.canParse(address) ? new URL(address) : undefined
  return url !== undefined && (url.protocol === notificationUrlScheme || isLinkThatOpensApp(url))
}

async function open(get: DependencyGetter, link: MessageLinkTarget): Promise<void> {
  const router = get(Router)
  if (link.type === 'cameraSettings') {
    const camera = await findCameraFromDeepLink(get, link.id)
    if (camera) void router.push(deviceSettingsRoute, { camera })
    return
  }
  get(AnalyticsUseCase).track('Inbox_Account Message_View OD Photo')
  // A link that names no camera passes 0 as the device id. If no item comes back, the user stays
  // on the current page.
  const item = await loadPhotoFromDeepLink(get, { guid: link.id, deviceId: link.cameraId ?? 0 }, mediaFromLinkRoute)
  if (item) void router.push(mediaFromLinkRoute, { item, position: 0 })
}
