import { type EntryStep, prepareEntryPage } from '../../domain/home/entry_step'
import { BiometryUseCase } from '../../domain/session/biometry_use_case'
import { biometricRoute } from './sign_in_routes'

/** Offers biometric unlocking to users who have just typed their password. */
export const entryStep: EntryStep = {
  place: 'signIn',
  find: async (get, from) =>
    from === 'fromLoginPage' && (await get(BiometryUseCase).shouldOffer())
      ? prepareEntryPage(get, biometricRoute, undefined)
      : undefined,
}
