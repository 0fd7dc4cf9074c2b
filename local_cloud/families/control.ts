import { accounts, password } from '../accounts'
import { type Family, ok } from '../family'
import type { Fault } from '../faults'

/** What tests and people at the keyboard do to the cloud behind the app's back. */
export default {
  'GET /ping': () => ok(),
  'POST /control/reset': ({ cloud }) => {
    cloud.reset()
    return ok()
  },
  'GET /control/accounts': () => ok({ password, accounts: Object.values(accounts) }),
  'GET /control/requests': ({ cloud }) => ok(cloud.faults.asked),
  'POST /control/faults': ({ cloud, body }) => {
    cloud.faults.add(body as Fault)
    return ok()
  },
  'DELETE /control/faults': ({ cloud }) => {
    cloud.faults.mend()
    return ok()
  },
  /** Milliseconds, as in {"access": 5000, "media": 5000, "link": 5000}; for what is given out from now on. */
  'PUT /control/token-lifetime': ({ cloud, body }) => {
    Object.assign(cloud.sessions.lifetimeMs, body)
    return ok()
  },
  /** Ends what was given out so far: access, refresh or media tokens, or signed links. */
  'POST /control/expire/:kind': ({ cloud, values }) => {
    cloud.sessions.expire(values.kind ?? '')
    return ok()
  },
  'POST /control/revoke': ({ cloud }) => {
    cloud.sessions.revoke()
    return ok()
  },
  /** Milliseconds that a device takes for one step. */
  'PUT /control/pace': ({ cloud, body }) => {
    cloud.paceMs = Number(body)
    return ok()
  },
} satisfies Family
