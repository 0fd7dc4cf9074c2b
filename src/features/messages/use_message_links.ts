/*
 * Opens the address of a message link by the first rule that fits: a camera or photo parsed from
 * it, a page of the app, then an external scheme. The services come from the page's scope at the
 * time of the tap, and the nested lookup uses the same getter. An address that fits no rule, or
 * that can't be opened, ends in an error message.
 */
import { useContext } from 'react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { Gatekeeper } from '../../diagnostics/gatekeeper'
import { findLinkedCamera } from '../../domain/devices/linked_camera'
import { findLinkedPhoto } from '../../domain/gallery/linked_photo'
import { isOpenAppLink, notificationScheme } from '../../domain/home/deep_link'
import { type MessageLink, readMessageLink } from '../../domain/messages/local_message_model'
import { commonTexts } from '../../kernel/common_texts'
import { Feedback } from '../../kernel/feedback'
import { ScopeContext } from '../../kernel/page_context'
import { Router } from '../../kernel/router'
import type { Get } from '../../kernel/scope'
import { followLink } from '../../platform/incoming_links'
import { openLink } from '../../platform/links'
import { linkedMediaRoute } from '../media_details/media_details_routes'
import { settingsRoute } from '../settings/settings_routes'

/**
 * Returns a function that opens a link of a message: a photo, a camera's settings, another page of the app, or a page
 * outside of it.
 */
export function useOpenMessageLink(): (address: string) => void {
  const scope = useContext(ScopeContext)
  return address => {
    // Without a scope there is neither a Gatekeeper nor a Feedback to ask, so the tap does
    // nothing.
    if (!scope) return
    const link = readMessageLink(address, scope.get(Gatekeeper).isOn('oldFileManagerApi'))
    if (link) open(scope.get, link).catch(error => scope.get(Feedback).showFailure(error, commonTexts.linkFailed))
    else if (isAppLink(address)) followLink(address)
    else if (!externalSchemes.test(address) || !openLink(address)) {
      // Reached for a scheme outside the list, for which openLink isn't called at all, and for a
      // listed one for which openLink returns a falsy result.
      scope.get(Feedback).showMessage(commonTexts.linkFailed, { type: 'error', staticText: true })
    }
  }
}

/** Links that are opened outside of the app: web pages, email, calls and text messages. */
const externalSchemes = /^(https?|mailto|tel|sms):/i

function isAppLink(address: string): boolean {
  // Checked first because `new URL` throws on text that isn't an absolute address.
  const url = URL.canParse(address) ? new URL(address) : undefined
  return url !== undefined && (url.protocol === notificationScheme || isOpenAppLink(url))
}

async function open(get: Get, link: MessageLink): Promise<void> {
  const router = get(Router)
  if (link.type === 'cameraSettings') {
    const camera = await findLinkedCamera(get, link.id)
    // A camera that isn't found leaves the user where they are, without a message.
    if (camera) void router.push(settingsRoute, { camera })
    return
  }
  get(AnalyticsUseCase).track('Inbox_Account Message_View OD Photo')
  const item = await findLinkedPhoto(get, { guid: link.id, deviceId: link.cameraId ?? 0 }, linkedMediaRoute)
  if (item) void router.push(linkedMediaRoute, { item, position: 0 })
}
