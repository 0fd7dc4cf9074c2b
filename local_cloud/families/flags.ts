import { type Call, type Family, ok, refuse } from '../family'

/** The flag service. It knows no flag until one is set, so the app's defaults count. */
export function flagsFamily(): { family: Family; reset: () => void } {
  const flags = new Map<string, boolean>()
  const list = () => [...flags].map(([name, enabled]) => ({ feature: { name }, enabled, feature_state_value: null }))
  const withKey = (answer: () => unknown) => (call: Call) =>
    call.headers['x-environment-key'] ? ok(answer()) : refuse(401, 'NoEnvironmentKey')
  return {
    reset: () => flags.clear(),
    family: {
      'GET /flags/api/v1/flags/': withKey(list),
      'POST /flags/api/v1/identities/': withKey(() => ({ flags: list(), traits: [] })),
      'PUT /control/flags/:name': ({ values, body }) => {
        flags.set(values.name ?? '', body === true)
        return ok()
      },
    },
  }
}
