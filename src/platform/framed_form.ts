/** What a form of the cloud tells whoever shows it. */
export type FormEvent = 'ready' | 'success' | 'cancel' | 'error'

const events: readonly unknown[] = ['ready', 'success', 'cancel', 'error'] satisfies FormEvent[]

interface FramedForm {
  readonly frame: HTMLIFrameElement
  readonly url: string
  /** Read each time the form asks: a token may have been renewed meanwhile. */
  readonly entries: () => Readonly<Record<string, string>>
  readonly onEvent: (event: FormEvent) => void
}

/**
 * Talks with a form in a frame. It gets what it needs by message, to its own origin alone, and keeps that in memory; what
 * others say in its name isn't heard. Ends with the function that it gives.
 */
export function talkWithForm({ frame, url, entries, onEvent }: FramedForm): () => void {
  const { origin } = new URL(url)
  const hear = (message: MessageEvent) => {
    if (message.source !== frame.contentWindow || message.origin !== origin) return
    const { cardForm: event } = (message.data ?? {}) as { cardForm?: FormEvent }
    if (!events.includes(event) || event === undefined) return
    // Also after each page of its own, which has forgotten what the last one knew.
    if (event === 'ready') frame.contentWindow?.postMessage({ cardFormEntries: entries() }, origin)
    onEvent(event)
  }
  window.addEventListener('message', hear)
  return () => window.removeEventListener('message', hear)
}
