import type { WebSocket } from 'ws'

/** What a bad line does: breaks, dies without a word, or keeps back for some seconds what goes either way. */
export type LineFault = 'cut' | 'silent' | 'held'

const heldMs = 6000

/** One open chat on a phone, over a line that can be spoiled. */
export class Listener {
  #isSilent = false
  #heldUntil = 0

  constructor(
    /** Whose token has opened it. */
    readonly token: string,
    private readonly socket: WebSocket,
    onText: (text: string) => void,
  ) {
    socket.on('message', data => this.#pass(() => onText(String(data))))
  }

  get isOpen(): boolean {
    return this.socket.readyState === this.socket.OPEN
  }

  tell(frame: object): void {
    this.#pass(() => this.isOpen && this.socket.send(JSON.stringify(frame)))
  }

  spoil(fault: LineFault): void {
    if (fault === 'cut') this.socket.terminate()
    if (fault === 'silent') this.#isSilent = true
    if (fault === 'held') this.#heldUntil = Date.now() + heldMs
  }

  close(code: number): void {
    this.socket.close(code)
  }

  #pass(step: () => void): void {
    if (this.#isSilent) return
    const leftMs = this.#heldUntil - Date.now()
    if (leftMs > 0) setTimeout(step, leftMs).unref()
    else step()
  }
}
