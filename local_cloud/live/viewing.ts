import { readFileSync } from 'node:fs'
import type { PeerConnection, Track } from 'node-datachannel'
import { Line } from './line'
import { RtpTrack } from './rtp_track'
import { type Frame, readWebm } from './webm'

const soundPacketMs = 20
/** What has been missed for longer is skipped, not sent in a burst. */
const lateMs = 500

const clips = new Map<string, readonly Frame[]>()

function clip(file: string): readonly Frame[] {
  const known = clips.get(file) ?? readWebm(readFileSync(new URL(file, import.meta.url)))
  clips.set(file, known)
  return known
}

export interface ViewerCandidate {
  readonly candidate: string
  readonly sdpMid: string
  readonly sdpMLineIndex: number
}

export interface Wishes {
  /** A site that there is a clip of. */
  readonly site: string
  /** Without a picture the connection comes about and nothing is ever seen. */
  readonly hasPicture: boolean
  readonly onAnswer: (sdp: string) => void
  readonly onCandidate: (candidate: ViewerCandidate) => void
  readonly onConnected: () => void
}

let library: typeof import('node-datachannel').default | undefined

/** The library's own threads would keep this process alive. */
export function endCameras(): void {
  library?.cleanup()
  library = undefined
}

/** One viewer's connection to a camera, which sends its site's clip again and again, with the sounds of the woods. */
export class Viewing {
  readonly line = new Line()
  #connection: PeerConnection | undefined
  #timers: NodeJS.Timeout[] = []

  constructor(private readonly wishes: Wishes) {}

  async answer(offer: string): Promise<void> {
    // Loaded for the first viewer only: a machine that can't run it still has the rest of the cloud.
    const { default: loaded } = await import('node-datachannel')
    library = loaded
    const connection = new loaded.PeerConnection('camera', { iceServers: [] })
    this.#connection = connection
    const media = sectionsOf(offer)
    const add = (kind: 'audio' | 'video', ssrc: number): Track | undefined => {
      const section = media.find(each => each.kind === kind)
      if (!section) return undefined
      const description = new loaded[kind === 'video' ? 'Video' : 'Audio'](section.mid, 'SendOnly')
      if ('addVP9Codec' in description) description.addVP9Codec(section.payloadType)
      else description.addOpusCodec(section.payloadType)
      description.addSSRC(ssrc, 'camera', 'camera', kind)
      return connection.addTrack(description)
    }
    const video = add('video', 1001)
    const audio = add('audio', 1002)
    const payloadOf = (kind: string) => media.find(each => each.kind === kind)?.payloadType ?? 0
    const picture = video && new RtpTrack(video, { payloadType: payloadOf('video'), ssrc: 1001, clockRate: 90_000 })
    const sound = audio && new RtpTrack(audio, { payloadType: payloadOf('audio'), ssrc: 1002, clockRate: 48_000 })

    let isAnswered = false
    const early: ViewerCandidate[] = []
    const index = (mid: string) => media.findIndex(section => section.mid === mid)
    connection.onLocalDescription(sdp => {
      // Who looks connects through the line, so its doors take the place of the camera's own.
      this.wishes.onAnswer(sdp.replace(/^a=(candidate:.*|end-of-candidates)\r?\n/gm, ''))
      isAnswered = true
      for (const candidate of early) this.wishes.onCandidate(candidate)
    })
    connection.onLocalCandidate((text, mid) => {
      void this.#throughLine(text.replace(/^a=/, '')).then(candidate => {
        if (!candidate) return
        const told = { candidate, sdpMid: mid, sdpMLineIndex: Math.max(0, index(mid)) }
        if (isAnswered) this.wishes.onCandidate(told)
        else early.push(told)
      })
    })
    connection.onStateChange(state => {
      if (state !== 'connected' || this.#timers.length > 0) return
      this.wishes.onConnected()
      this.#play(picture, sound)
    })
    connection.setRemoteDescription(offer, 'offer')
  }

  close(): void {
    for (const timer of this.#timers.splice(0)) clearInterval(timer)
    this.#connection?.close()
    this.#connection = undefined
    this.line.close()
  }

  async #throughLine(candidate: string): Promise<string | undefined> {
    const parts = candidate.split(' ')
    const [, , protocol = '', , address = '', port = ''] = parts
    if (protocol.toLowerCase() !== 'udp' || address.includes(':')) return undefined
    parts[5] = String(await this.line.openBefore({ address, port: Number(port) }))
    return parts.join(' ')
  }

  #play(picture: RtpTrack | undefined, sound: RtpTrack | undefined): void {
    const pictures = clip(`../pictures/files/${this.wishes.site}_video_01.webm`)
    const packets = clip('woods.webm')
    const begin = performance.now()
    const last = pictures.at(-1)?.atMs ?? 0
    const clipMs = last + last / Math.max(1, pictures.length - 1)
    let [shown, heard] = [0, 0]
    const send = () => {
      const nowMs = performance.now() - begin
      for (;;) {
        const frame = pictures[shown % pictures.length]
        if (!frame) break
        const atMs = Math.floor(shown / pictures.length) * clipMs + frame.atMs
        if (atMs > nowMs) break
        shown++
        // After a standstill the next key frame takes up the thread.
        if (nowMs - atMs > lateMs && !frame.isKey) continue
        if (this.wishes.hasPicture) picture?.sendPicture(frame.bytes, Math.round(atMs * 90), frame.isKey)
      }
      for (; heard * soundPacketMs <= nowMs; heard++) {
        const packet = packets[heard % packets.length]
        if (packet && nowMs - heard * soundPacketMs < lateMs) sound?.sendSound(packet.bytes, heard * soundPacketMs * 48)
      }
    }
    const report = () => {
      const nowMs = performance.now() - begin
      picture?.report(Math.round(nowMs * 90))
      sound?.report(Math.round(nowMs * 48))
    }
    report()
    this.#timers = [setInterval(send, 10), setInterval(report, 1000)]
  }
}

/** What the viewer can take: the first VP9 format for ordinary colours, and Opus. */
function sectionsOf(offer: string) {
  return offer
    .split(/^(?=m=)/m)
    .slice(1)
    .map(section => {
      const kind = /^m=(\w+)/.exec(section)?.[1]
      const codec = kind === 'video' ? 'VP9/90000' : 'opus/48000/2'
      const formats = [...section.matchAll(/^a=rtpmap:(\d+) (.*?)\r?$/gm)].filter(([, , name]) => name === codec)
      const isOrdinary = (format: string) => !new RegExp(`^a=fmtp:${format} .*profile-id=[1-9]`, 'm').test(section)
      const payloadType = Number(formats.map(([, format = '']) => format).find(isOrdinary) ?? 0)
      return { kind, payloadType, mid: /^a=mid:(.*?)\r?$/m.exec(section)?.[1] ?? '' }
    })
}
