type Report = { readonly type: string } & Readonly<Record<string, unknown>>

const list = (report: Report, names: readonly string[]): string =>
  names.map(name => `${name}=${report[name] ?? null}`).join(' ')

const frameFields = ['framesReceived', 'framesDecoded', 'framesDropped', 'framesPerSecond']
const videoFields = [...frameFields, 'bytesReceived', 'freezeCount']
const transportFields = ['bytesReceived', 'bytesSent', 'iceState', 'dtlsState']
const pairFields = ['state', 'bytesReceived', 'bytesSent', 'currentRoundTripTime']

/**
 * Describes a report of the WebRTC statistics. Returns undefined if the report says nothing about a missing picture.
 */
function describeReport(report: Report): string | undefined {
  const { type, kind, decoderImplementation = null, state, nominated = null } = report
  switch (type) {
    case 'inbound-rtp':
      if (kind !== 'video') return undefined
      return `[inbound-rtp/video] ${list(report, videoFields)} decoder=${decoderImplementation}`
    case 'transport':
      return `[transport] ${list(report, transportFields)}`
    case 'candidate-pair':
      if (state !== 'succeeded' && nominated !== true) return undefined
      return `[candidate-pair nominated=${nominated}] ${list(report, pairFields)}`
    case 'local-candidate':
    case 'remote-candidate': {
      const { candidateType = null, protocol = null, address = null, port = null } = report
      return `[${type}] type=${candidateType} protocol=${protocol} address=${address}:${port}`
    }
    default:
      return undefined
  }
}

/** Formats the statistics of a connection without a picture for the log: its video, its route, and their addresses. */
export function formatVideoDiagnostics(stats: RTCStatsReport | undefined): string {
  const reports = [...(stats?.values() ?? [])] as Report[]
  if (reports.length === 0) return 'diagnostics — no stats available'
  const lines = reports.map(describeReport).filter(line => line !== undefined)
  return ['diagnostics', ...lines.map(line => `  ${line}`)].join('\n')
}
