export type IframeFormEvent = 'ready' | 'success' | 'cancel' | 'error'

const events: readonly unknown[] = ['ready', 'success', 'cancel', 'error'] satisfies IframeFormEvent[]

interface FramedForm {
  readonly frame: HTMLIFrameElement
  readonly url: string
  /**
   * Returns the values that the form needs, such as tokens. Called for each page of the form, since a token may have
   * been renewed in the meantime.
   */
  readonly entries: () => Readonly<Record<string, string>>
  readonly onEvent: (event: IframeFormEvent) => void
}

/**
 * Exchanges messages with a form in an iframe. Sends `entries` only to the form's own origin, and ignores messages
 * from other windows or origins. Returns a function that stops the exchange.
 */
export function exchangeMessagesWithIframeForm({ frame, url, entries, onEvent }: FramedForm): () => void {
  const { origin } = new URL(url)
  const onMessage = (message: MessageEvent) => {
    if (message.source !== frame.contentWindow || message.origin !== origin) return
    const { cardForm: event } = (message.data ?? {}) as { cardForm?: IframeFormEvent }
    if (!events.includes(event) || event === undefined) return
    // Send the values that the form needs, such as tokens. The form may have several pages, and each new page needs
    // the values again.
    if (event === 'ready') frame.contentWindow?.postMessage({ cardFormEntries: entries() }, origin)
    onEvent(event)
  }
  window.addEventListener('message', onMessage)
  return () => window.removeEventListener('message', onMessage)
}
