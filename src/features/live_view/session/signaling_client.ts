import * as z from 'zod/mini'
import { defineApiCall } from '../../../cloud/api_call'
import type { CloudProvider } from '../../../cloud/cloud_provider'
import { appBuildTimeSettings } from '../../../kernel/build_time_settings'
import { createLenientListSchema, createOptionalSchema } from '../../../models/json_schemas'
import {
  type AwsCredentials,
  createAwsSignature,
  createSignedAwsHeaders,
  formatAwsSignatureTime,
  getAwsCredentialScope,
} from './aws_signer'

const expiresSeconds = 299

const ChannelModel = z.object({
  ChannelInfo: createOptionalSchema(z.object({ ChannelARN: createOptionalSchema(z.string()) })),
})
const EndpointModel = z.object({ Protocol: z.string(), ResourceEndpoint: z.string() })
const EndpointsModel = z.object({ ResourceEndpointList: createLenientListSchema(EndpointModel, 'signaling endpoint') })
const IceServerModel = z.object({
  Uris: z.array(z.string()),
  Username: createOptionalSchema(z.string()),
  Password: createOptionalSchema(z.string()),
})
const IceServersModel = z.object({ IceServerList: createLenientListSchema(IceServerModel, 'relay') })

/** A camera's signaling channel, and the servers that help to connect to the camera. */
export interface SignalingChannelEndpoints {
  /** The signed URL of the WebSocket, valid for five minutes. */
  readonly socketUrl: string
  readonly iceServers: readonly RTCIceServer[]
}

export type SignalingChannelFinder = (
  channel: string,
  credentials: AwsCredentials,
) => Promise<SignalingChannelEndpoints>

/** Returns a function that looks up a camera's signaling channel, and signs the URL of its socket for a new viewer. */
export const createSignalingChannelFinder =
  (cloud: Pick<CloudProvider, 'send'>): SignalingChannelFinder =>
  async (channel, credentials) => {
    const { region } = credentials
    const request = async <T>(
      baseUrl: string,
      path: string,
      body: object,
      responseSchema: z.ZodMiniType<T>,
    ): Promise<T> => {
      const headers = await createSignedAwsHeaders(new URL(path, baseUrl), JSON.stringify(body), credentials)
      return cloud.send(
        defineApiCall('POST', path, { host: { baseUrl: () => baseUrl }, body, headers, responseSchema }),
      )
    }
    const control = appBuildTimeSettings.signalingUrl.replace('{region}', region)
    const clientId = newClientId()

    const found = await request(control, '/describeSignalingChannel', { ChannelName: channel }, ChannelModel)
    const ChannelARN = found.ChannelInfo?.ChannelARN ?? ''
    const configuration = { Protocols: ['HTTPS', 'WSS'], Role: 'VIEWER' }
    const { ResourceEndpointList: endpoints } = await request(
      control,
      '/getSignalingChannelEndpoint',
      { ChannelARN, SingleMasterChannelEndpointConfiguration: configuration },
      EndpointsModel,
    )
    const endpointFor = (protocol: string) => {
      const endpoint = endpoints.find(({ Protocol }) => Protocol === protocol)
      if (!endpoint) throw new Error(`The signaling channel has no ${protocol} endpoint`)
      return endpoint.ResourceEndpoint
    }
    const [relays, socketUrl] = await Promise.all([
      request(endpointFor('HTTPS'), '/v1/get-ice-server-config', { ChannelARN, ClientId: clientId }, IceServersModel),
      createSignedWebSocketUrl(endpointFor('WSS'), ChannelARN, clientId, credentials),
    ])
    const stun = appBuildTimeSettings.stunUrl.replace('{region}', region)
    const iceServers = relays.IceServerList.map(({ Uris, Username, Password }) => ({
      urls: Uris,
      ...(Username !== undefined && { username: Username }),
      ...(Password !== undefined && { credential: Password }),
    }))
    return { socketUrl, iceServers: [...(stun ? [{ urls: stun }] : []), ...iceServers] }
  }

export async function createSignedWebSocketUrl(
  endpoint: string,
  channelArn: string,
  clientId: string,
  credentials: AwsCredentials,
  now = new Date(),
): Promise<string> {
  const url = new URL(endpoint)
  const time = formatAwsSignatureTime(now)
  const { accessKey, sessionToken, region } = credentials
  const query = {
    'X-Amz-Algorithm': 'AWS4-HMAC-SHA256',
    'X-Amz-ChannelARN': channelArn,
    'X-Amz-ClientId': clientId,
    'X-Amz-Credential': `${accessKey}/${getAwsCredentialScope(time, region)}`,
    'X-Amz-Date': time,
    'X-Amz-Expires': String(expiresSeconds),
    'X-Amz-SignedHeaders': 'host',
    ...(sessionToken && { 'X-Amz-Security-Token': sessionToken }),
  }
  const signature = await createAwsSignature(
    { method: 'GET', path: '/', query, headers: { host: url.host } },
    time,
    credentials,
  )
  for (const [name, value] of Object.entries({ ...query, 'X-Amz-Signature': signature })) {
    url.searchParams.append(name, value)
  }
  return url.href
}

const idLetters = 'abcdefghijklmnopqrstuvwxyz0123456789'
const newClientId = () => Array.from({ length: 10 }, () => idLetters[Math.floor(Math.random() * 36)]).join('')
