import type { LiveViewCredentialsModel } from '../../../models/camera/live_view_models'
import type { LiveViewLogger } from './live_view_logger'
import type { LiveViewMetrics } from './live_view_metrics'
import type { LiveViewStatisticsBloc } from './live_view_statistics_bloc'
import type { SignalingChannelEndpoints, SignalingChannelFinder } from './signaling_client'

const answerTimeoutMs = 15_000
/** Requests audio and video from the camera. Deprecated, but supported by all browsers. */
const offerOptions: RTCOfferOptions = { offerToReceiveAudio: true, offerToReceiveVideo: true }

export interface RtcHandlers {
  readonly onOfferSent: () => void
  readonly onStream: (stream: MediaStream) => void
  readonly onState: (state: RTCPeerConnectionState) => void
}

/** An attempt to connect to the camera. Events of earlier attempts are ignored. */
interface Attempt {
  readonly handlers: RtcHandlers
  peer?: RTCPeerConnection
  socket?: WebSocket
  channel?: SignalingChannelEndpoints
  answerTimer?: ReturnType<typeof setTimeout> | undefined
  /**
   * ICE candidates that the camera has sent before its answer. They can only be added to the connection after the
   * answer.
   */
  readonly earlyCandidates: RTCIceCandidateInit[]
  isAnswered: boolean
}

/**
 * The viewer's side of a WebRTC connection to a camera: finds the camera's signaling channel and sends an offer to
 * receive video and audio. If there is no answer, sends the offer again.
 */
export class LiveViewRtcConnection {
  #attempt: Attempt | undefined
  /** Whether the camera has answered the offer. `LiveViewBloc` sets this to false before each attempt to connect. */
  answerReceived = false

  constructor(
    private readonly findChannel: SignalingChannelFinder,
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
    const attempt: Attempt = { handlers, earlyCandidates: [], isAnswered: false }
    this.#attempt = attempt
    // Creating the peer connection takes a second on an old phone, so it's done while the signaling channel is looked
    // up.
    const peer = this.#createPeer(attempt)
    attempt.peer = peer
    peer.createOffer(offerOptions).catch(() => {})
    attempt.channel = await this.findChannel(channel, { region, accessKey, secretKey, sessionToken })
    if (this.#attempt !== attempt) return
    this.#log('SignalingClient: Signaling client has been initialized')
    peer.setConfiguration({ iceServers: [...attempt.channel.iceServers], iceTransportPolicy: 'all' })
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
    if (!attempt.channel) return
    this.#log('Create webSocket')
    const socket = new WebSocket(attempt.channel.socketUrl)
    attempt.socket = socket
    // Send the offer again if there is no answer in time. This also helps if the socket couldn't connect.
    clearTimeout(attempt.answerTimer)
    attempt.answerTimer = setTimeout(() => this.#retryOffer(attempt), answerTimeoutMs)
    const isCurrent = () => this.#attempt === attempt && attempt.socket === socket
    socket.onopen = () => void this.#offer(attempt, isCurrent).catch(error => this.#fail(attempt, error))
    socket.onclose = ({ code }) => this.#log(`webSocket closed with code=${code}`)
    socket.onmessage = ({ data }) => {
      if (isCurrent()) void this.#handleMessage(attempt, String(data)).catch(error => this.#fail(attempt, error))
    }
  }

  async #offer(attempt: Attempt, isCurrent: () => boolean): Promise<void> {
    const { peer } = attempt
    if (!peer || !isCurrent()) return
    this.statistics.setSignalingState({ socketOpened: true })
    const offer = await peer.createOffer(offerOptions)
    if (!isCurrent()) return
    await peer.setLocalDescription(offer)
    if (!isCurrent()) return
    this.#send(attempt, 'SDP_OFFER', { sdp: peer.localDescription?.sdp ?? '', type: 'offer' })
    this.metrics.recordSdp('offer')
    this.statistics.setSignalingState({ sdpOfferSent: true })
    attempt.handlers.onOfferSent()
    clearTimeout(attempt.answerTimer)
    attempt.answerTimer = setTimeout(() => this.#retryOffer(attempt), answerTimeoutMs)
  }

  #retryOffer(attempt: Attempt): void {
    this.#log('SDP timeout')
    const previous = attempt.socket
    attempt.peer?.restartIce()
    this.#connectSocket(attempt)
    previous?.close()
  }

  async #handleMessage(attempt: Attempt, text: string): Promise<void> {
    if (text === '') return
    const { messageType, messagePayload } = JSON.parse(text) as { messageType: string; messagePayload?: string }
    this.#log(`receiving ${messageType}`)
    const { peer } = attempt
    if (!messagePayload || !peer) return
    if (messageType === 'SDP_ANSWER') {
      clearTimeout(attempt.answerTimer)
      this.answerReceived = true
      this.metrics.recordSdp('answer')
      this.statistics.setSignalingState({ sdpAnswerReceived: true })
      await peer.setRemoteDescription(decode(messagePayload) as RTCSessionDescriptionInit)
      attempt.isAnswered = true
      for (const candidate of attempt.earlyCandidates.splice(0)) await peer.addIceCandidate(candidate)
    }
    if (messageType === 'ICE_CANDIDATE') {
      const candidate = decode(messagePayload) as RTCIceCandidateInit
      if (attempt.isAnswered) await peer.addIceCandidate(candidate)
      else attempt.earlyCandidates.push(candidate)
    }
  }

  #fail(attempt: Attempt, error: unknown): void {
    if (this.#attempt !== attempt) return
    this.logger.error('LiveViewRtcConnection: failed to process a signaling message', error, 'network')
    attempt.handlers.onState('failed')
  }

  #send({ socket }: Attempt, action: 'SDP_OFFER' | 'ICE_CANDIDATE', payload: object): void {
    if (socket?.readyState !== WebSocket.OPEN) return
    this.#log(`Send ${action} to socket`)
    socket.send(JSON.stringify({ action, messagePayload: btoa(JSON.stringify(payload)) }))
  }

  /** Logs the kind of route over which the video is received. */
  async #logRoute(peer: RTCPeerConnection): Promise<void> {
    const stats = await peer.getStats()
    for (const report of stats.values()) {
      if (report.type !== 'transport') continue
      const pair = stats.get(report.selectedCandidatePairId)
      const typeOf = (id: string | undefined) => (id ? stats.get(id)?.candidateType : undefined)
      this.#log(`Selected route: ${typeOf(pair?.localCandidateId)} to ${typeOf(pair?.remoteCandidateId)}`)
    }
  }

  /** Logs a text. It must not contain session descriptions or candidates, since these contain secrets. */
  #log(text: string): void {
    this.logger.log(text, 'network')
  }
}

const decode = (payload: string): unknown =>
  JSON.parse(new TextDecoder().decode(Uint8Array.from(atob(payload), letter => letter.charCodeAt(0))))
