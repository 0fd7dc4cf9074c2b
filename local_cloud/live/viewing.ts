import { type ChildProcess, fork } from 'node:child_process'
import { fileURLToPath } from 'node:url'
import type { CameraWord, Scene } from './camera'
import { Line } from './line'

export interface ViewerCandidate {
  readonly candidate: string
  readonly sdpMid: string
  readonly sdpMLineIndex: number
}

interface Wishes extends Omit<Scene, 'offer'> {
  readonly onAnswer: (sdp: string) => void
  readonly onCandidate: (candidate: ViewerCandidate) => void
  readonly onConnected: () => void
}

/** It takes a moment to start: best done when someone is about to look. */
export function startCamera(): ChildProcess {
  return fork(fileURLToPath(new URL('camera.ts', import.meta.url)), {
    execArgv: ['--import', 'tsx'],
    stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
  })
}

/** One viewer's connection to a camera, which sends its site's clip again and again, with the sounds of the woods. */
export class Viewing {
  readonly line = new Line()

  constructor(
    private readonly camera: ChildProcess,
    private readonly wishes: Wishes,
  ) {}

  answer(offer: string): void {
    const { site, hasPicture, onAnswer, onCandidate, onConnected } = this.wishes
    let isAnswered = false
    const early: ViewerCandidate[] = []
    const hear = async (word: CameraWord) => {
      if (word.kind === 'connected') return onConnected()
      if (word.kind === 'answer') {
        onAnswer(word.sdp)
        isAnswered = true
        for (const candidate of early) onCandidate(candidate)
        return
      }
      const candidate = await this.#throughLine(word.text)
      if (!candidate) return
      const told = { candidate, sdpMid: word.sdpMid, sdpMLineIndex: word.sdpMLineIndex }
      if (isAnswered) onCandidate(told)
      else early.push(told)
    }
    this.camera.on('message', word => void hear(word as CameraWord))
    this.camera.send({ offer, site, hasPicture } satisfies Scene)
  }

  close(): void {
    this.camera.kill('SIGKILL')
    this.line.close()
  }

  async #throughLine(candidate: string): Promise<string | undefined> {
    const parts = candidate.split(' ')
    const [, , protocol = '', , address = '', port = ''] = parts
    if (protocol.toLowerCase() !== 'udp' || address.includes(':')) return undefined
    parts[5] = String(await this.line.openBefore({ address, port: Number(port) }))
    return parts.join(' ')
  }
}
