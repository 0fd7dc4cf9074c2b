import { parseTimeSpan } from '../../src/models/camera/time_span'
import { type Call, type Family, forUsers, ok, Refusal } from '../family'
import { type LiveSwitches, liveViewsOf } from '../live/live_views'
import { handleSignalingSocket } from '../live/signaling'
import type { Sockets } from '../sockets'
import { deviceOf } from './devices'

const path = '/api/v1/iot/liveview/:device'

const viewerEndpoints = forUsers({
  [`GET ${path}/credentials`]: call => ok(liveViewsOf(call).issueCredentials(deviceOf(call, 'change'))),
  [`POST ${path}/start`]: call => {
    const device = deviceOf(call)
    const unavailableStates = ['Off', 'StreamRequested', 'StreamStarted', 'StreamStopRequested']
    liveViewsOf(call).told.push({ what: 'start', body: undefined })
    if (unavailableStates.includes(device.onDemandState)) throw new Refusal(400, 'ODStateNotSupported')
    if (!device.plan || device.plan.liveSecondsUsed >= device.plan.liveSeconds) {
      throw new Refusal(400, 'LiveViewSubscriptionLimit')
    }
    liveViewsOf(call).start(device)
    return ok()
  },
  [`GET ${path}/state`]: call => {
    const device = deviceOf(call, 'change')
    const { zone = 1, target } = liveViewsOf(call).zones.get(device) ?? {}
    return ok({
      onDemandState: device.onDemandState,
      onDemandError: device.onDemandError ?? 'None',
      rotationState: {
        currentZone: device.model.panorama === 'Panoramic360' ? `Zone${zone}` : 'Unknown',
        rotationState: target ? `RotatingToZone${target}` : 'NoRotation',
      },
    })
  },
  [`POST ${path}/started`]: call => {
    liveViewsOf(call).told.push({ what: 'started', body: call.body })
    return ok()
  },
  [`POST ${path}/stop`]: call => {
    const { duration } = call.body as { duration: string }
    liveViewsOf(call).told.push({ what: 'stop', body: call.body })
    liveViewsOf(call).stop(deviceOf(call), parseTimeSpan(duration) ?? 0)
    return ok()
  },
  [`POST ${path}/rotate/:zone`]: call => {
    const zone = Number(call.values.zone?.replace('Zone', ''))
    if (!(zone >= 1 && zone <= 6)) throw new Refusal(400, 'ZoneIsUnknown')
    liveViewsOf(call).told.push({ what: 'rotate', body: call.values.zone })
    liveViewsOf(call).rotate(deviceOf(call), zone)
    return ok({ Status: `StreamZ${zone}` })
  },
})

/**
 * Throws a `Refusal` if the signature of a request is wrong. Requests to the signaling service have a signature instead
 * of an access token.
 */
function checkSignature(call: Call): void {
  const { authorization = '', host = '' } = call.headers
  const [, credential = '', names = '', signature = ''] =
    /Credential=([^,]+), ?SignedHeaders=([^,]+), ?Signature=(\w+)/.exec(authorization) ?? []
  const headers = names.split(';').map(name => [name, String(name === 'host' ? host : call.headers[name])] as const)
  liveViewsOf(call).check(credential, signature, {
    method: call.method,
    path: call.path,
    query: new Map(call.query),
    headers,
    body: JSON.stringify(call.body),
    time: String(call.headers['x-amz-date']),
  })
}

const signed = (answer: (call: Call) => object) => (call: Call) => {
  checkSignature(call)
  return ok(answer(call))
}

/**
 * Live view: the app's endpoints, the signaling service that connects viewers with cameras, and control endpoints that
 * simulate problems.
 */
export default {
  ...viewerEndpoints,
  'POST /describeSignalingChannel': signed(({ body }) => {
    const { ChannelName } = body as { ChannelName: string }
    return {
      ChannelInfo: { ChannelARN: `arn:aws:kinesisvideo:us-west-2:123456789012:channel/${ChannelName}/1700000000000` },
    }
  }),
  'POST /getSignalingChannelEndpoint': signed(({ headers: { host } }) => ({
    ResourceEndpointList: [
      { Protocol: 'HTTPS', ResourceEndpoint: `http://${host}` },
      { Protocol: 'WSS', ResourceEndpoint: `ws://${host}` },
    ],
  })),
  'POST /v1/get-ice-server-config': signed(() => ({ IceServerList: [] })),

  /** Simulates problems of all cameras, as in {"isLineCut": true}; see `LiveSwitches`. */
  'PUT /control/live-view': call => {
    liveViewsOf(call).change(call.body as Partial<LiveSwitches>)
    return ok()
  },
  /** Makes cameras with a live view report a state, as in {"state": "StreamFailed", "error": "LowBattNight"}. */
  'POST /control/live-view/report': call => {
    const { state, error } = call.body as { state: string; error?: string }
    liveViewsOf(call).report(state, error)
    return ok()
  },
  'GET /control/live-view': call => ok(liveViewsOf(call).account),
} satisfies Family

export const sockets: Sockets = { '/': handleSignalingSocket }
