import { expect, it } from 'vitest'
import { formatVideoDiagnostics } from './video_diagnostics'

const format = (...reports: readonly object[]) =>
  formatVideoDiagnostics(new Map(reports.map((report, index) => [String(index), report])) as never)

it('lists what explains a missing picture, and leaves out other statistics', () => {
  const text = format(
    { type: 'inbound-rtp', kind: 'video', framesReceived: 9, framesDecoded: 0, framesDropped: 9, bytesReceived: 5 },
    { type: 'inbound-rtp', kind: 'audio', bytesReceived: 7 },
    { type: 'candidate-pair', state: 'succeeded', nominated: false, bytesSent: 1, currentRoundTripTime: 0.2 },
    { type: 'candidate-pair', state: 'waiting', nominated: false },
    { type: 'remote-candidate', candidateType: 'relay', protocol: 'udp', address: '192.0.2.1', port: 443 },
    { type: 'codec', mimeType: 'video/H264' },
  )
  expect(text.split('\n')).toEqual([
    'diagnostics',
    '  [inbound-rtp/video] framesReceived=9 framesDecoded=0 framesDropped=9 framesPerSecond=null bytesReceived=5 freezeCount=null decoder=null',
    '  [candidate-pair nominated=false] state=succeeded bytesReceived=null bytesSent=1 currentRoundTripTime=0.2',
    '  [remote-candidate] type=relay protocol=udp address=192.0.2.1:443',
  ])
  expect(format()).toBe('diagnostics — no stats available')
})
