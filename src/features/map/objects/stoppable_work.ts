/** Work that whoever asks while it's under way waits for as well, and that its user can stop. */
export class StoppableWork<T> {
  #underWay: Promise<T> | undefined
  #stopping = new AbortController()

  constructor(private readonly work: (signal: AbortSignal) => Promise<T>) {}

  run(): Promise<T> {
    this.#underWay ??= this.#start().finally(() => {
      this.#underWay = undefined
    })
    return this.#underWay
  }

  #start(): Promise<T> {
    this.#stopping = new AbortController()
    return this.work(this.#stopping.signal)
  }

  stop(): void {
    this.#stopping.abort()
  }
}
