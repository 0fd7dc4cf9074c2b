import type { LiveViewCredentialsModel } from '../../../models/camera/live_view_models'
import type { LiveViewLogger } from './live_view_logger'
import type { LiveViewMetrics } from './live_view_metrics'
import type { LiveViewStatisticsBloc } from './live_view_statistics_bloc'
import type { FindPlace, SignalingPlace } from './signaling_client'

const answerPatienceMs = 15_000
/** The older way to ask for tracks: also the first browsers with video calls know it. */
const wanted: RTCOfferOptions = { offerToReceiveAudio: true, offerToReceiveVideo: true }

export interface RtcHandlers {
  readonly onOfferSent: () => void
  readonly onStream: (stream: MediaStream) => void
  readonly onState: (state: RTCPeerConnectionState) => void
}

/** One attempt to reach the camera. Whatever still comes for an earlier one is dropped. */
interface Attempt {
  readonly handlers: RtcHandlers
  peer?: RTCPeerConnection
  socket?: WebSocket
  place?: SignalingPlace
  answerTimer?: ReturnType<typeof setTimeout> | undefined
  /** The camera's addresses, until its answer has come. */
  readonly early: RTCIceCandidateInit[]
  isAnswered: boolean
}

/**
 * The viewer's side of a connection to a camera: it finds the camera's signalling channel, offers to receive picture and
 * sound, and offers again when nothing comes back.
 */
export class LiveViewRtcConnection {
  #attempt: Attempt | undefined
  /** Stays true when the connection is made anew. */
  answerReceived = false

  constructor(
    private readonly findPlace: FindPlace,
    private readonly logger: LiveViewLogger,
    private readonly metrics: LiveViewMetrics,
    private readonly statistics: LiveViewStatisticsBloc,
  ) {}

  async getStats(): Promise<RTCStatsReport | undefined> {
    return this.#attempt?.peer?.getStats()
  }

  async open(credentials: LiveViewCredentialsModel, handlers: RtcHandlers): Promise<void> {
    if (this.#attempt) {
      this.#log('RtcConnection is already active')
      return
    }
    const { region = '', accessKey = '', secretKey = '', channel = '', sessionToken } = credentials
    const attempt: Attempt = { handlers, early: [], isAnswered: false }
    this.#attempt = attempt
    // The browser's part takes a second on an old phone. It gets ready while the way to the camera is found.
    const peer = this.#createPeer(attempt)
    attempt.peer = peer
    peer.createOffer(wanted).catch(() => {})
    attempt.place = await this.findPlace(channel, { region, accessKey, secretKey, sessionToken })
    if (this.#attempt !== attempt) return
    this.#log('SignalingClient: Signaling client has been initialized')
    peer.setConfiguration({ iceServers: [...attempt.place.iceServers], iceTransportPolicy: 'all' })
    this.#connectSocket(attempt)
  }

  close(): void {
    const attempt = this.#attempt
    if (!attempt) return
    this.#log('close rtc connection')
    this.#attempt = undefined
    clearTimeout(attempt.answerTimer)
    attempt.peer?.close()
    attempt.socket?.close()
  }

  dispose(): void {
    this.close()
  }

  #createPeer(attempt: Attempt): RTCPeerConnection {
    const peer = new RTCPeerConnection()
    const streams = new Set<string>()
    peer.ontrack = ({ track, streams: [stream] }) => {
      this.statistics.addTrack(track.kind === 'video' ? 'video' : 'audio')
      if (!stream || streams.has(stream.id)) return
      streams.add(stream.id)
      this.#log(`onAddStream: id=${stream.id}`)
      this.statistics.addStream(stream.getAudioTracks().length > 0, stream.getVideoTracks().length > 0)
      attempt.handlers.onStream(stream)
    }
    peer.onconnectionstatechange = () => {
      this.#log(`onConnectionState ${peer.connectionState}`)
      this.statistics.setConnectionState(peer.connectionState)
      attempt.handlers.onState(peer.connectionState)
    }
    peer.oniceconnectionstatechange = () => {
      this.#log(`onIceConnectionState ${peer.iceConnectionState}`)
      this.statistics.setIceConnectionState(peer.iceConnectionState)
      if (peer.iceConnectionState === 'connected') void this.#logRoute(peer)
    }
    peer.onicecandidate = ({ candidate }) => {
      if (!candidate?.candidate) return
      const { sdpMid, sdpMLineIndex } = candidate
      this.#send(attempt, 'ICE_CANDIDATE', { candidate: candidate.candidate, sdpMid, sdpMLineIndex })
    }
    return peer
  }

  #connectSocket(attempt: Attempt): void {
    if (!attempt.place) return
    this.#log('Create webSocket')
    const socket = new WebSocket(attempt.place.socketUrl)
    attempt.socket = socket
    // Also when the socket itself doesn't come about.
    clearTimeout(attempt.answerTimer)
    attempt.answerTimer = setTimeout(() => this.#offerAgain(attempt), answerPatienceMs)
    const isPresent = () => this.#attempt === attempt && attempt.socket === socket
    socket.onopen = () => void this.#offer(attempt, isPresent).catch(error => this.#fail(attempt, error))
    socket.onclose = ({ code }) => this.#log(`webSocket closed with code=${code}`)
    socket.onmessage = ({ data }) => {
      if (isPresent()) void this.#hear(attempt, String(data)).catch(error => this.#fail(attempt, error))
    }
  }

  async #offer(attempt: Attempt, isPresent: () => boolean): Promise<void> {
    const { peer } = attempt
    if (!peer || !isPresent()) return
    this.statistics.setSignalingState({ socketOpened: true })
    const offer = await peer.createOffer(wanted)
    if (!isPresent()) return
    await peer.setLocalDescription(offer)
    if (!isPresent()) return
    this.#send(attempt, 'SDP_OFFER', { sdp: peer.localDescription?.sdp ?? '', type: 'offer' })
    this.metrics.noteSdp('offer')
    this.statistics.setSignalingState({ sdpOfferSent: true })
    attempt.handlers.onOfferSent()
    clearTimeout(attempt.answerTimer)
    attempt.answerTimer = setTimeout(() => this.#offerAgain(attempt), answerPatienceMs)
  }

  #offerAgain(attempt: Attempt): void {
    this.#log('SDP timeout')
    const former = attempt.socket
    attempt.peer?.restartIce()
    this.#connectSocket(attempt)
    former?.close()
  }

  async #hear(attempt: Attempt, text: string): Promise<void> {
    if (text === '') return
    const { messageType, messagePayload } = JSON.parse(text) as { messageType: string; messagePayload?: string }
    this.#log(`receiving ${messageType}`)
    const { peer } = attempt
    if (!messagePayload || !peer) return
    if (messageType === 'SDP_ANSWER') {
      clearTimeout(attempt.answerTimer)
      this.answerReceived = true
      this.metrics.noteSdp('answer')
      this.statistics.setSignalingState({ sdpAnswerReceived: true })
      await peer.setRemoteDescription(decode(messagePayload) as RTCSessionDescriptionInit)
      attempt.isAnswered = true
      for (const candidate of attempt.early.splice(0)) await peer.addIceCandidate(candidate)
    }
    if (messageType === 'ICE_CANDIDATE') {
      const candidate = decode(messagePayload) as RTCIceCandidateInit
      if (attempt.isAnswered) await peer.addIceCandidate(candidate)
      else attempt.early.push(candidate)
    }
  }

  #fail(attempt: Attempt, error: unknown): void {
    if (this.#attempt !== attempt) return
    this.logger.error('LiveViewRtcConnection: an answer does not fit', error, 'network')
    attempt.handlers.onState('failed')
  }

  #send({ socket }: Attempt, action: 'SDP_OFFER' | 'ICE_CANDIDATE', payload: object): void {
    if (socket?.readyState !== WebSocket.OPEN) return
    this.#log(`Send ${action} to socket`)
    socket.send(JSON.stringify({ action, messagePayload: btoa(JSON.stringify(payload)) }))
  }

  /** Tells over which way the picture comes. */
  async #logRoute(peer: RTCPeerConnection): Promise<void> {
    const stats = await peer.getStats()
    for (const report of stats.values()) {
      if (report.type !== 'transport') continue
      const pair = stats.get(report.selectedCandidatePairId)
      const typeOf = (id: string | undefined) => (id ? stats.get(id)?.candidateType : undefined)
      this.#log(`Selected route: ${typeOf(pair?.localCandidateId)} to ${typeOf(pair?.remoteCandidateId)}`)
    }
  }

  /** Descriptions and addresses of connections hold secrets: they stay out of the log. */
  #log(text: string): void {
    this.logger.log(text, 'network')
  }
}

const decode = (payload: string): unknown =>
  JSON.parse(new TextDecoder().decode(Uint8Array.from(atob(payload), letter => letter.charCodeAt(0))))
