import { type ChildProcess, fork } from 'node:child_process'
import { fileURLToPath } from 'node:url'
import type { CameraMessage, Scene } from './camera'
import { Relay } from './relay'

export interface ViewerCandidate {
  readonly candidate: string
  readonly sdpMid: string
  readonly sdpMLineIndex: number
}

interface ViewingOptions extends Omit<Scene, 'offer'> {
  readonly onAnswer: (sdp: string) => void
  readonly onCandidate: (candidate: ViewerCandidate) => void
  readonly onConnected: () => void
}

/** Starts a camera's process. This takes a moment, so call it before a viewer needs it. */
export function startCamera(): ChildProcess {
  return fork(fileURLToPath(new URL('camera.ts', import.meta.url)), {
    execArgv: ['--import', 'tsx'],
    stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
  })
}

/** A viewer's connection to a camera, which plays a video of its site and the sounds of the woods in a loop. */
export class Viewing {
  readonly line = new Relay()

  constructor(
    private readonly camera: ChildProcess,
    private readonly options: ViewingOptions,
  ) {}

  answer(offer: string): void {
    const { site, hasPicture, onAnswer, onCandidate, onConnected } = this.options
    let isAnswered = false
    const earlyCandidates: ViewerCandidate[] = []
    const handleMessage = async (message: CameraMessage) => {
      if (message.kind === 'connected') return onConnected()
      if (message.kind === 'answer') {
        onAnswer(message.sdp)
        isAnswered = true
        for (const candidate of earlyCandidates) onCandidate(candidate)
        return
      }
      const candidate = await this.#relayed(message.text)
      if (!candidate) return
      const viewerCandidate = { candidate, sdpMid: message.sdpMid, sdpMLineIndex: message.sdpMLineIndex }
      if (isAnswered) onCandidate(viewerCandidate)
      else earlyCandidates.push(viewerCandidate)
    }
    this.camera.on('message', message => void handleMessage(message as CameraMessage))
    this.camera.send({ offer, site, hasPicture } satisfies Scene)
  }

  close(): void {
    this.camera.kill('SIGKILL')
    this.line.close()
  }

  async #relayed(candidate: string): Promise<string | undefined> {
    const parts = candidate.split(' ')
    const [, , protocol = '', , address = '', port = ''] = parts
    if (protocol.toLowerCase() !== 'udp' || address.includes(':')) return undefined
    parts[5] = String(await this.line.openPortFor({ address, port: Number(port) }))
    return parts.join(' ')
  }
}
