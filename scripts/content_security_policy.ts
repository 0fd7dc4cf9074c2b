import { createHash } from 'node:crypto'
import type { Plugin } from 'vite'
import { getLocalServerUrls, parseBuildTimeSettings } from '../src/kernel/build_time_settings.ts'

/** `frame-ancestors` doesn't work in a `<meta>` tag, so the host has to send it as a header. */
export const hostHeaders = { 'Content-Security-Policy': "frame-ancestors 'none'" }

type Env = Readonly<Record<string, string>>
type Settings = ReturnType<typeof parseBuildTimeSettings>

/** The analytics library has its own host names, which aren't among the settings. */
const analyticsHosts = 'https://*.mixpanel.com'

/** The origins of all URLs in a value. Placeholders such as `{region}` become wildcards. */
function originsIn(value: unknown): readonly string[] {
  if (typeof value === 'object' && value !== null) return Object.values(value).flatMap(originsIn)
  const [origin] = String(value).match(/^https?:\/\/[^/?#\s]+/) ?? []
  return origin ? [origin.replace(/^(https?:\/\/)[^/]*\}/, '$1*').replace(/\/\/[^/]*@/, '//')] : []
}

/**
 * The hosts that the app may connect to. For the local cloud, every port is allowed, because several local clouds can
 * run at the same time.
 */
function hostsOf(settings: Settings, env: Env): readonly string[] {
  const local = Object.values(getLocalServerUrls(env))
  const origins = originsIn(settings).map(origin => (local.includes(origin) ? origin.replace(/:\d+$/, ':*') : origin))
  const storageHost = env.VITE_SIGNED_STORAGE_HOST
  if (storageHost) origins.push(`https://${storageHost}`, `https://*.${storageHost}`)
  origins.push(...settings.otherHosts.split(/[\s,]+/))
  if (settings.mixPannelToken) origins.push(analyticsHosts)
  const sockets = origins.map(origin => origin.replace(/^http/, 'ws'))
  return [...new Set([...origins, ...sockets])].filter(Boolean).sort()
}

const inlineScript = /<script(?![^>]*\ssrc=)[^>]*>([\s\S]*?)<\/script>/g

function policyOf(page: string, env: Env): string {
  const settings = parseBuildTimeSettings(env, getLocalServerUrls(env))
  const scripts = [...page.matchAll(inlineScript)].map(([, code = '']) => {
    return `'sha256-${createHash('sha256').update(code).digest('base64')}'`
  })
  const hosts = hostsOf(settings, env)
  // The server's links to photos can point to any host, and so can images in messages.
  const contentSources = ['https:', ...hosts.filter(host => host.startsWith('http:'))]
  const directives: Readonly<Record<string, readonly string[]>> = {
    'default-src': ["'self'"],
    'script-src': ["'self'", "'wasm-unsafe-eval'", ...scripts],
    // Allows inline styles, because messages in the inbox have them and their frame inherits this policy.
    'style-src': ["'self'", "'unsafe-inline'"],
    'img-src': ["'self'", 'blob:', 'data:', ...contentSources],
    'media-src': ["'self'", 'blob:', ...contentSources],
    'connect-src': ["'self'", 'blob:', 'data:', ...hosts],
    // The payment form opens the page of the user's bank in its frame, which can be on any host.
    'frame-src': contentSources,
    'object-src': ["'none'"],
    'base-uri': ["'none'"],
    'form-action': ["'none'"],
  }
  return Object.entries(directives)
    .map(([name, sources]) => `${name} ${sources.join(' ')}`)
    .join('; ')
}

const withPolicy = (page: string, env: Env) =>
  page.replace(
    /<meta charset[^>]*>/,
    tag => `${tag}\n    <meta http-equiv="Content-Security-Policy" content="${policyOf(page, env)}" />`,
  )

/**
 * Adds a Content Security Policy to the page: which scripts may run and which hosts the app may connect to. Runs after
 * all plugins that add scripts to the page, and before those that need its final content.
 */
export function contentSecurityPolicy(): Plugin {
  let env: Env = {}
  return {
    name: 'page-policy',
    enforce: 'post',
    config: () => ({ server: { headers: hostHeaders }, preview: { headers: hostHeaders } }),
    configResolved: config => {
      env = config.env
    },
    transformIndexHtml: {
      order: 'post',
      handler: (page, { server }) => (server ? withPolicy(page, env) : page),
    },
    generateBundle: {
      order: 'post',
      handler(_, bundle) {
        for (const file of Object.values(bundle)) {
          if (file.type === 'asset' && file.fileName.endsWith('.html'))
            file.source = withPolicy(String(file.source), env)
        }
      },
    },
  }
}
