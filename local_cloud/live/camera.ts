import { readFileSync } from 'node:fs'
import library, { type Track } from 'node-datachannel'
import { RtpTrack } from './rtp_track'
import { readWebm } from './webm'

// One camera with one viewer, in a process of its own: the library is native, and takes down whatever it runs in when it
// falls over. It ends with who has started it.

export interface Scene {
  readonly offer: string
  /** A site that there is a clip of. */
  readonly site: string
  /** Without a picture the connection comes about and nothing is ever seen. */
  readonly hasPicture: boolean
}

/** What the camera tells. Its candidates lead to itself. */
export type CameraWord =
  | { readonly kind: 'answer'; readonly sdp: string }
  | { readonly kind: 'candidate'; readonly text: string; readonly sdpMid: string; readonly sdpMLineIndex: number }
  | { readonly kind: 'connected' }

const soundPacketMs = 20
/** What has been missed for longer is skipped, not sent in a burst. */
const lateMs = 500

const clip = (file: string) => readWebm(readFileSync(new URL(file, import.meta.url)))
const tell = (word: CameraWord) => process.send?.(word)

process.once('disconnect', () => process.kill(process.pid, 'SIGKILL'))
process.once('message', (scene: Scene) => answer(scene))

function answer(scene: Scene): void {
  const connection = new library.PeerConnection('camera', { iceServers: [] })
  const media = sectionsOf(scene.offer)
  const add = (kind: 'audio' | 'video', ssrc: number): Track | undefined => {
    const section = media.find(each => each.kind === kind)
    if (!section) return undefined
    const description = new library[kind === 'video' ? 'Video' : 'Audio'](section.mid, 'SendOnly')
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

  connection.onLocalDescription(sdp => {
    // Who looks connects through the line, so its doors take the place of the camera's own.
    tell({ kind: 'answer', sdp: sdp.replace(/^a=(candidate:.*|end-of-candidates)\r?\n/gm, '') })
  })
  connection.onLocalCandidate((text, mid) => {
    const sdpMLineIndex = Math.max(
      0,
      media.findIndex(section => section.mid === mid),
    )
    tell({ kind: 'candidate', text: text.replace(/^a=/, ''), sdpMid: mid, sdpMLineIndex })
  })
  let isPlaying = false
  connection.onStateChange(state => {
    if (state !== 'connected' || isPlaying) return
    isPlaying = true
    tell({ kind: 'connected' })
    play(scene, picture, sound)
  })
  connection.setRemoteDescription(scene.offer, 'offer')
}

function play({ site, hasPicture }: Scene, picture: RtpTrack | undefined, sound: RtpTrack | undefined): void {
  const pictures = clip(`../pictures/files/${site}_video_01.webm`)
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
      if (hasPicture) picture?.sendPicture(frame.bytes, Math.round(atMs * 90), frame.isKey)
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
  setInterval(send, 10)
  setInterval(report, 1000)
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
