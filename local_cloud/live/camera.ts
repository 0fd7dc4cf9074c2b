import { readFileSync } from 'node:fs'
import library, { type Track } from 'node-datachannel'
import { RtpTrack } from './rtp_track'
import { readWebm } from './webm'

// Simulates a camera with one viewer. This code runs in its own process, because a crash of the native WebRTC library
// would otherwise stop the local cloud. The process ends when the local cloud ends.

export interface Scene {
  readonly offer: string
  /** Name of the site whose video the camera plays. */
  readonly site: string
  /** Whether the camera sends video. If false, the viewer is connected but never sees a picture. */
  readonly hasPicture: boolean
}

/**
 * A message from the camera's process, such as its answer to the viewer's offer. `candidate` is an ICE candidate: an
 * address at which the camera can be reached.
 */
export type CameraMessage =
  | { readonly kind: 'answer'; readonly sdp: string }
  | { readonly kind: 'candidate'; readonly text: string; readonly sdpMid: string; readonly sdpMLineIndex: number }
  | { readonly kind: 'connected' }

const audioPacketMs = 20
/** Frames that are delayed by more than this are skipped instead of sending all of them at once. */
const maxDelayMs = 500

const clip = (file: string) => readWebm(readFileSync(new URL(file, import.meta.url)))
const sendToParent = (message: CameraMessage) => process.send?.(message)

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
  const videoTrack = video && new RtpTrack(video, { payloadType: payloadOf('video'), ssrc: 1001, clockRate: 90_000 })
  const audioTrack = audio && new RtpTrack(audio, { payloadType: payloadOf('audio'), ssrc: 1002, clockRate: 48_000 })

  connection.onLocalDescription(sdp => {
    // Removes the camera's own ICE candidates from the answer, because viewers must connect through the relay instead.
    sendToParent({ kind: 'answer', sdp: sdp.replace(/^a=(candidate:.*|end-of-candidates)\r?\n/gm, '') })
  })
  connection.onLocalCandidate((text, mid) => {
    const sdpMLineIndex = Math.max(
      0,
      media.findIndex(section => section.mid === mid),
    )
    sendToParent({ kind: 'candidate', text: text.replace(/^a=/, ''), sdpMid: mid, sdpMLineIndex })
  })
  let isPlaying = false
  connection.onStateChange(state => {
    if (state !== 'connected' || isPlaying) return
    isPlaying = true
    sendToParent({ kind: 'connected' })
    play(scene, videoTrack, audioTrack)
  })
  connection.setRemoteDescription(scene.offer, 'offer')
}

function play({ site, hasPicture }: Scene, videoTrack: RtpTrack | undefined, audioTrack: RtpTrack | undefined): void {
  const videoFrames = clip(`../pictures/files/${site}_video_01.webm`)
  const audioPackets = clip('woods.webm')
  const begin = performance.now()
  const last = videoFrames.at(-1)?.atMs ?? 0
  const clipMs = last + last / Math.max(1, videoFrames.length - 1)
  let [nextFrame, nextPacket] = [0, 0]
  const sendDueFrames = () => {
    const nowMs = performance.now() - begin
    for (;;) {
      const frame = videoFrames[nextFrame % videoFrames.length]
      if (!frame) break
      const atMs = Math.floor(nextFrame / videoFrames.length) * clipMs + frame.atMs
      if (atMs > nowMs) break
      nextFrame++
      // After skipped frames, the video continues with the next key frame, which doesn't depend on the missing ones.
      if (nowMs - atMs > maxDelayMs && !frame.isKey) continue
      if (hasPicture) videoTrack?.sendPicture(frame.bytes, Math.round(atMs * 90), frame.isKey)
    }
    for (; nextPacket * audioPacketMs <= nowMs; nextPacket++) {
      const packet = audioPackets[nextPacket % audioPackets.length]
      if (packet && nowMs - nextPacket * audioPacketMs < maxDelayMs)
        audioTrack?.sendSound(packet.bytes, nextPacket * audioPacketMs * 48)
    }
  }
  const report = () => {
    const nowMs = performance.now() - begin
    videoTrack?.report(Math.round(nowMs * 90))
    audioTrack?.report(Math.round(nowMs * 48))
  }
  report()
  setInterval(sendDueFrames, 10)
  setInterval(report, 1000)
}

/**
 * Reads the viewer's WebRTC offer. Returns its audio and video sections, each with the number of the format to send:
 * Opus for audio, and the first VP9 format with profile 0 for video.
 */
function sectionsOf(offer: string) {
  return offer
    .split(/^(?=m=)/m)
    .slice(1)
    .map(section => {
      const kind = /^m=(\w+)/.exec(section)?.[1]
      const codec = kind === 'video' ? 'VP9/90000' : 'opus/48000/2'
      const formats = [...section.matchAll(/^a=rtpmap:(\d+) (.*?)\r?$/gm)].filter(([, , name]) => name === codec)
      const isProfile0 = (format: string) => !new RegExp(`^a=fmtp:${format} .*profile-id=[1-9]`, 'm').test(section)
      const payloadType = Number(formats.map(([, format = '']) => format).find(isProfile0) ?? 0)
      return { kind, payloadType, mid: /^a=mid:(.*?)\r?$/m.exec(section)?.[1] ?? '' }
    })
}
