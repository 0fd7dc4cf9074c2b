import { createHash, createHmac } from 'node:crypto'

const sha256 = (text: string) => createHash('sha256').update(text).digest('hex')
const hmac = (key: string | Buffer, text: string) => createHmac('sha256', key).update(text).digest()

/** The parts of a request that are signed. */
export interface Signed {
  readonly method: string
  readonly path: string
  readonly query: ReadonlyMap<string, string>
  readonly headers: readonly (readonly [string, string])[]
  readonly body: string
  /** The time at which the request was signed, as in 20240501T123005Z. */
  readonly time: string
  readonly region: string
}

/** Returns the signature that the signaling service expects for a request. */
export function awsSignature(secretKey: string, signed: Signed): string {
  const { method, path, query, headers, body, time, region } = signed
  const encode = (text: string) =>
    encodeURIComponent(text).replace(/[!'()*]/g, sign => `%${sign.charCodeAt(0).toString(16).toUpperCase()}`)
  const names = headers.map(([name]) => name).join(';')
  const request = [
    method,
    path,
    [...query.keys()]
      .sort()
      .map(name => `${name}=${encode(query.get(name) ?? '')}`)
      .join('&'),
    ...headers.map(([name, value]) => `${name}:${value}`),
    '',
    names,
    sha256(body),
  ].join('\n')
  const day = time.slice(0, 8)
  const scope = `${day}/${region}/kinesisvideo/aws4_request`
  const key = [day, region, 'kinesisvideo', 'aws4_request'].reduce<string | Buffer>(hmac, `AWS4${secretKey}`)
  return hmac(key, ['AWS4-HMAC-SHA256', time, scope, sha256(request)].join('\n')).toString('hex')
}
