import type { Track } from 'node-datachannel'

const packetBytes = 1150
/** Seconds from 1900, the start of NTP timestamps, to 1970. */
const ntpEpochSeconds = 2_208_988_800

interface Format {
  readonly payloadType: number
  readonly ssrc: number
  readonly clockRate: number
}

/** Sends audio or video as RTP packets. */
export class RtpTrack {
  #sequence = Math.floor(Math.random() * 0xffff)
  #frameId = 0
  #packets = 0
  #bytes = 0

  constructor(
    private readonly track: Track,
    private readonly format: Format,
  ) {}

  sendSound(packet: Buffer, time: number): void {
    this.#send(packet, time, true)
  }

  /** Sends a VP9 frame in one or more packets. Each frame refers to the previous one, except for key frames. */
  sendPicture(picture: Buffer, time: number, isKey: boolean): void {
    this.#frameId = (this.#frameId + 1) & 0x7fff
    for (let from = 0; from < picture.length; from += packetBytes) {
      const isFirst = from === 0
      const isLast = from + packetBytes >= picture.length
      const flags = 0x90 | (isKey ? 0 : 0x40) | (isFirst ? 0x08 : 0) | (isLast ? 0x04 : 0)
      const descriptor = [flags, 0x80 | (this.#frameId >> 8), this.#frameId & 0xff, ...(isKey ? [] : [1 << 1])]
      this.#send(Buffer.concat([Buffer.from(descriptor), picture.subarray(from, from + packetBytes)]), time, isLast)
    }
  }

  /** Sends an RTCP sender report. Viewers need one regularly to synchronize audio and video. */
  report(time: number): void {
    const now = Date.now()
    const report = Buffer.alloc(28)
    report.writeUInt8(0x80, 0)
    report.writeUInt8(200, 1)
    report.writeUInt16BE(6, 2)
    report.writeUInt32BE(this.format.ssrc, 4)
    report.writeUInt32BE((Math.floor(now / 1000) + ntpEpochSeconds) >>> 0, 8)
    report.writeUInt32BE(Math.floor(((now % 1000) / 1000) * 2 ** 32), 12)
    report.writeUInt32BE(time >>> 0, 16)
    report.writeUInt32BE(this.#packets >>> 0, 20)
    report.writeUInt32BE(this.#bytes >>> 0, 24)
    this.#sendPacket(report)
  }

  #send(payload: Buffer, time: number, isLast: boolean): void {
    const header = Buffer.alloc(12)
    header.writeUInt8(0x80, 0)
    header.writeUInt8(this.format.payloadType | (isLast ? 0x80 : 0), 1)
    header.writeUInt16BE(this.#sequence, 2)
    header.writeUInt32BE(time >>> 0, 4)
    header.writeUInt32BE(this.format.ssrc, 8)
    this.#sequence = (this.#sequence + 1) & 0xffff
    this.#packets++
    this.#bytes += payload.length
    this.#sendPacket(Buffer.concat([header, payload]))
  }

  #sendPacket(packet: Buffer): void {
    if (this.track.isOpen()) this.track.sendMessageBinary(packet)
  }
}
