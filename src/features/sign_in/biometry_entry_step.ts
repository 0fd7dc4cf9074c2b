import { type EntryStep, pageOpening } from '../../domain/home/entry_step'
import { BiometryUseCase } from '../../domain/session/biometry_use_case'
import { biometricRoute } from './sign_in_routes'

/** Who has just typed their password knows what it would be good for. */
export const entryStep: EntryStep = {
  place: 'signIn',
  find: async (get, from) =>
    from === 'fromLoginPage' && (await get(BiometryUseCase).shouldOffer())
      ? pageOpening(get, biometricRoute, undefined)
      : undefined,
}
