import { type Call, type Family, ok, Refusal } from '../family'

const listFlags = ({ cloud, headers }: Call) => {
  if (!headers['x-environment-key']) throw new Refusal(401, 'NoEnvironmentKey')
  return [...cloud.world.flags].map(([name, enabled]) => ({ feature: { name }, enabled, feature_state_value: null }))
}

/** The flag service. It knows no flag until one is set, so the app's defaults count. */
export const flagsFamily: Family = {
  'GET /flags/api/v1/flags/': call => ok(listFlags(call)),
  'POST /flags/api/v1/identities/': call => ok({ flags: listFlags(call), traits: [] }),
}
