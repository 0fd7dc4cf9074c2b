import type { InboxMessageFromPushService } from '../../platform/push_service'

export type InboxMessageType = 'account' | 'system' | 'camera' | 'marketing'

/** A message of the inbox, as the user sees it. */
export interface LocalMessageModel {
  readonly id: string
  readonly title: string
  readonly sentAtMs: number
  readonly isRead: boolean
  readonly type: InboxMessageType | undefined
  readonly preview: string | undefined
}

const types = new Map<string, InboxMessageType>([
  ['Account', 'account'],
  ['System', 'system'],
  ['Camera', 'camera'],
])

/** Converts a message of the push service. Undefined if it is for another user of this phone. */
export function createMessageFromPushService(
  message: InboxMessageFromPushService,
  userId: number | undefined,
): LocalMessageModel | undefined {
  const { id, title, sentAtMs, isRead, extras } = message
  const { MessageType: type, MessagePreview: preview, UserId: addressee } = extras
  const isForOneUser = typeof addressee === 'string' && /^\s*\d+\s*$/.test(addressee)
  if (isForOneUser && Number(addressee) !== userId) return undefined
  return {
    id,
    title,
    sentAtMs,
    isRead,
    type: typeof type === 'string' ? (types.get(type) ?? 'marketing') : undefined,
    preview: typeof preview === 'string' ? preview : undefined,
  }
}

export const hasUnreadMessages = (messages: readonly LocalMessageModel[] | undefined): boolean =>
  (messages ?? []).some(({ isRead }) => !isRead)

export type MessageLinkTarget =
  | { readonly type: 'photo'; readonly id: string; readonly cameraId: number | undefined }
  | { readonly type: 'cameraSettings'; readonly id: string }

/**
 * Finds out what a message's link leads to. Links end with "/photo/{item}/{camera}" or
 * "/cameraSettings/{camera}/{anything}". With `isOldForm`, the part after the last slash is missing.
 */
export function parseMessageLink(link: string, isOldForm: boolean): MessageLinkTarget | undefined {
  const parts = link.split('/')
  const [type, id, last] = isOldForm ? parts.slice(-2) : parts.slice(-3)
  if (!id || (!isOldForm && last === undefined)) return undefined
  if (type === 'cameraSettings') return { type, id }
  if (type !== 'photo') return undefined
  return { type, id, cameraId: last && /^\d+$/.test(last) ? Number(last) : undefined }
}
