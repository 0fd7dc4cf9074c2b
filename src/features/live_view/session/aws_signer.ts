const encoder = new TextEncoder()
const algorithm = 'AWS4-HMAC-SHA256'
const service = 'kinesisvideo'

export interface AwsCredentials {
  readonly accessKey: string
  readonly secretKey: string
  readonly sessionToken?: string | undefined
  readonly region: string
}

interface AwsRequest {
  readonly method: 'GET' | 'POST'
  readonly path: string
  readonly query?: Readonly<Record<string, string>>
  /** The headers to sign. Their names have to be in lowercase and in alphabetical order. */
  readonly headers: Readonly<Record<string, string>>
  readonly body?: string
}

/** The time in the format of AWS signatures, for example "20240501T123005Z". */
export const formatAwsSignatureTime = (date: Date): string => date.toISOString().replace(/[-:]|\.\d+/g, '')

/** The day, region and service for which the signing key is valid. */
export const getAwsCredentialScope = (time: string, region: string): string =>
  `${time.slice(0, 8)}/${region}/${service}/aws4_request`

/** Signs a request for the signaling service. Only works in a secure context (HTTPS). */
export async function createAwsSignature(
  request: AwsRequest,
  time: string,
  credentials: AwsCredentials,
): Promise<string> {
  const { method, path, query = {}, headers, body = '' } = request
  const { region, secretKey } = credentials
  const canonical = [
    method,
    path,
    Object.keys(query)
      .sort()
      .map(name => `${name}=${encode(query[name] ?? '')}`)
      .join('&'),
    ...Object.entries(headers).map(([name, value]) => `${name}:${value}`),
    '',
    Object.keys(headers).join(';'),
    await sha256(body),
  ].join('\n')
  const scope = getAwsCredentialScope(time, region)
  let key: Uint8Array<ArrayBuffer> = encoder.encode(`AWS4${secretKey}`)
  for (const part of scope.split('/')) key = await hmac(key, part)
  return hex(await hmac(key, [algorithm, time, scope, await sha256(canonical)].join('\n')))
}

/** The headers of a signed request with a JSON body. The browser adds `host` itself. */
export async function createSignedAwsHeaders(url: URL, body: string, credentials: AwsCredentials, now = new Date()) {
  const time = formatAwsSignatureTime(now)
  const { accessKey, sessionToken, region } = credentials
  const headers = {
    host: url.host,
    'x-amz-date': time,
    ...(sessionToken && { 'x-amz-security-token': sessionToken }),
  }
  const signature = await createAwsSignature({ method: 'POST', path: url.pathname, headers, body }, time, credentials)
  const { host, ...sent } = headers
  const names = Object.keys(headers).join(';')
  const scope = getAwsCredentialScope(time, region)
  return {
    ...sent,
    Authorization: `${algorithm} Credential=${accessKey}/${scope}, SignedHeaders=${names}, Signature=${signature}`,
  }
}

async function hmac(key: Uint8Array<ArrayBuffer>, text: string): Promise<Uint8Array<ArrayBuffer>> {
  const imported = await crypto.subtle.importKey('raw', key, { name: 'HMAC', hash: 'SHA-256' }, false, ['sign'])
  return new Uint8Array(await crypto.subtle.sign('HMAC', imported, encoder.encode(text)))
}

const sha256 = async (text: string) => hex(new Uint8Array(await crypto.subtle.digest('SHA-256', encoder.encode(text))))

const hex = (bytes: Uint8Array): string => Array.from(bytes, byte => byte.toString(16).padStart(2, '0')).join('')

/** Encodes everything except letters, digits and "-._~". */
const encode = (text: string): string =>
  encodeURIComponent(text).replace(/[!'()*]/g, sign => `%${sign.charCodeAt(0).toString(16).toUpperCase()}`)
