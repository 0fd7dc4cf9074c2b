import { createHash } from 'node:crypto'
import type { Plugin } from 'vite'
import { localCloudOf, readSettings } from '../src/kernel/settings.ts'

/** The one part of the policy that no page can say itself: the host has to send it along. */
export const hostHeaders = { 'Content-Security-Policy': "frame-ancestors 'none'" }

type Env = Readonly<Record<string, string>>
type Settings = ReturnType<typeof readSettings>

/** Asked by a library of its own, which isn't told where. */
const analyticsHosts = 'https://*.mixpanel.com'

/** The origins of all addresses in there. "{region}" and the like stand for more than one. */
function originsIn(value: unknown): readonly string[] {
  if (typeof value === 'object' && value !== null) return Object.values(value).flatMap(originsIn)
  const [origin] = String(value).match(/^https?:\/\/[^/?#\s]+/) ?? []
  return origin ? [origin.replace(/^(https?:\/\/)[^/]*\}/, '$1*').replace(/\/\/[^/]*@/, '//')] : []
}

/** Whom the app may ask. Several local clouds run side by side, each on a port of its own. */
function hostsOf(settings: Settings, env: Env): readonly string[] {
  const local = Object.values(localCloudOf(env))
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
  const settings = readSettings(env, localCloudOf(env))
  const scripts = [...page.matchAll(inlineScript)].map(([, code = '']) => {
    return `'sha256-${createHash('sha256').update(code).digest('base64')}'`
  })
  const hosts = hostsOf(settings, env)
  // Photos lie wherever the cloud's links say, and pictures in messages anywhere.
  const pictures = ['https:', ...hosts.filter(host => host.startsWith('http:'))]
  const directives: Readonly<Record<string, readonly string[]>> = {
    'default-src': ["'self'"],
    'script-src': ["'self'", "'wasm-unsafe-eval'", ...scripts],
    // Messages bring their own looks, in a frame that takes over this policy.
    'style-src': ["'self'", "'unsafe-inline'"],
    'img-src': ["'self'", 'blob:', 'data:', ...pictures],
    'media-src': ["'self'", 'blob:', ...pictures],
    'connect-src': ["'self'", 'blob:', 'data:', ...hosts],
    // The form for payment cards goes on to the user's bank.
    'frame-src': pictures,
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
 * Writes into the page what may run in it and whom it may ask. It stands behind all that writes scripts into the page, and
 * before what depends on the page's content.
 */
export function pagePolicy(): Plugin {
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
