export interface MapServiceConfig {
  readonly host: string
  /** Access key for styles, fonts and terrain. */
  readonly accessToken: string
  /** Access key for raster tiles. */
  readonly rasterToken: string
  /** The service requires its logo on maps that show its data. */
  readonly logoUrl?: string
}

/** Converts `mapbox://` URLs to HTTPS URLs of the map service. Only adds the access key to URLs of this service. */
export function resolveMapServiceUrl(url: string, { host, accessToken }: MapServiceConfig): string {
  const address = url.replace(/^mapbox:\/\//, '')
  if (address === url) return url.startsWith(`${host}/`) ? withToken(url, accessToken) : url
  const [kind = '', ...rest] = address.split('/')
  const path = rest.join('/')
  if (kind === 'styles') return withToken(`${host}/styles/v1/${path}`, accessToken)
  if (kind === 'fonts') return withToken(`${host}/fonts/v1/${path}`, accessToken)
  if (kind === 'sprites') {
    const [, sprite = path, suffix = ''] = /^(.*?)((?:@\dx)?\.\w+)?$/.exec(path) ?? []
    return withToken(`${host}/styles/v1/${sprite}/sprite${suffix}`, accessToken)
  }
  return withToken(`${host}/v4/${address}.json?secure`, accessToken)
}

/**
 * Returns the URL template for the raster tiles of a map style. These are ready-made images of the map in that style.
 */
export function getRasterTileUrlTemplate(style: string, { host, rasterToken }: MapServiceConfig): string {
  const path = style.replace('mapbox://styles/', '')
  return withToken(`${host}/styles/v1/${path}/tiles/{z}/{x}/{y}`, rasterToken)
}

function withToken(url: string, token: string): string {
  if (!token || /[?&]access_token=/.test(url)) return url
  return `${url}${url.includes('?') ? '&' : '?'}access_token=${encodeURIComponent(token)}`
}
