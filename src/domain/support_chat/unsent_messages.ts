import * as z from 'zod/mini'
import { AppLogger } from '../../diagnostics/app_logger'
import { type DependencyGetter, provideWhileSignedIn } from '../../kernel/scope'
import { KeyValueStore } from '../../storage/key_value_store'
import { defineUserPreference, PreferenceStore } from '../../storage/preference_store'

/** The box (table) with the messages of the support chat. */
export const supportChatTableName = 'SupportChatDB'

/** Set while some of the user's messages to Support are unsent: see `hasUnsentChatMessages`. */
export const hasUnsentChatMessagesPreference = defineUserPreference('support_chat_unsent', z.boolean(), false)

/** The text in the input field. Kept when the chat or the app is closed. */
export const supportChatDraftPreference = defineUserPreference('support_chat_draft', z.string(), '')

/** Unsent messages are sent this long after the app's start, so that they don't slow down the first screen. */
const startDelayMs = 3000

/**
 * Whether some of the user's messages to Support may still be unsent. The preference is missing if the phone has ended
 * the app a moment after the message was written, and the stored message is missing if the phone's storage was full.
 * Rejects if the phone's database can't be read.
 */
export async function hasUnsentChatMessages(get: DependencyGetter): Promise<boolean> {
  if (get(PreferenceStore).reload(hasUnsentChatMessagesPreference)) return true
  const stored = await get(KeyValueStore).getAll(supportChatTableName)
  return stored.some(({ delivery }) => delivery !== undefined)
}

/**
 * Sends the messages that were still unsent when the app was closed, even if the user doesn't open the chat. Loads
 * the chat's code only if there are such messages.
 */
export class UnsentMessageSender {
  static readonly provided = provideWhileSignedIn(get => new UnsentMessageSender(get))

  readonly #timer: ReturnType<typeof setTimeout>

  constructor(get: DependencyGetter) {
    this.#timer = setTimeout(async () => {
      try {
        if (!(await hasUnsentChatMessages(get))) return
        const { SupportChatUseCase } = await import('./support_chat_use_case')
        await get(SupportChatUseCase).sendUnsentMessages()
      } catch (error) {
        AppLogger.i(`Failed to send unsent messages to Support: ${error}`)
      }
    }, startDelayMs)
  }

  dispose(): void {
    clearTimeout(this.#timer)
  }
}
