import { accounts, password } from '../accounts'
import { type Family, ok } from '../family'
import type { Fault } from '../faults'

/** Control endpoints for tests and manual checks: reset, simulated faults, and the expiry of tokens. */
export default {
  'GET /ping': () => ok(),
  'POST /control/reset': ({ cloud }) => {
    cloud.reset()
    return ok()
  },
  'GET /control/accounts': () => ok({ password, accounts: Object.values(accounts) }),
  'GET /control/requests': ({ cloud }) => ok(cloud.faults.requests),
  'POST /control/faults': ({ cloud, body }) => {
    cloud.faults.add(body as Fault)
    return ok()
  },
  'DELETE /control/faults': ({ cloud }) => {
    cloud.faults.clear()
    return ok()
  },
  /** Sets the lifetime of new tokens and links in milliseconds, as in {"access": 5000, "media": 5000, "link": 5000}. */
  'PUT /control/token-lifetime': ({ cloud, body }) => {
    Object.assign(cloud.sessions.lifetimeMs, body)
    return ok()
  },
  /** Expires all current tokens of one kind (access, refresh or media), or all signed links (link). */
  'POST /control/expire/:kind': ({ cloud, values }) => {
    cloud.sessions.expire(values.kind ?? '')
    return ok()
  },
  'POST /control/revoke': ({ cloud }) => {
    cloud.sessions.revoke()
    return ok()
  },
  /** Sets how many milliseconds a simulated device takes for one step of an action, such as waking up. */
  'PUT /control/pace': ({ cloud, body }) => {
    cloud.paceMs = Number(body)
    return ok()
  },
} satisfies Family
