import * as z from 'zod/mini'
import { AppLogger } from '../../diagnostics/app_logger'
import { type Get, inHome } from '../../kernel/scope'
import { Choices, userChoice } from '../../storage/choices'

/** Whether something that the user wrote to the support has yet to reach it. */
export const hasUnsentMessages = userChoice('support_chat_unsent', z.boolean(), false)

/** What the user is writing. Stays when the chat or the app is closed over it. */
export const chatDraft = userChoice('support_chat_draft', z.string(), '')

/** The first screen goes before. */
const afterStartMs = 3000

/** Sends what was left when the app was last closed, without the chat being opened. Nearly always there is nothing. */
export class LeftOverMessages {
  static readonly provided = inHome(get => new LeftOverMessages(get))

  readonly #timer: ReturnType<typeof setTimeout> | undefined

  constructor(get: Get) {
    if (!get(Choices).of(hasUnsentMessages).value) return
    this.#timer = setTimeout(async () => {
      try {
        const { SupportChatUseCase } = await import('./support_chat_use_case')
        await get(SupportChatUseCase).sendLeftOver()
      } catch (error) {
        AppLogger.i(`Messages to the support stay for now: ${error}`)
      }
    }, afterStartMs)
  }

  dispose(): void {
    clearTimeout(this.#timer)
  }
}
