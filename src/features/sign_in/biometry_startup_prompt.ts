import { preloadStartupPromptPage, type StartupPrompt } from '../../domain/home/startup_prompt'
import { BiometryUseCase } from '../../domain/session/biometry_use_case'
import { biometricUnlockOfferRoute } from './sign_in_routes'

/** Offers biometric unlocking to users who have just typed their password. */
export const startupPrompt: StartupPrompt = {
  place: 'signIn',
  find: async (get, from) =>
    from === 'fromLoginPage' && (await get(BiometryUseCase).shouldOffer())
      ? preloadStartupPromptPage(get, biometricUnlockOfferRoute, undefined)
      : undefined,
}
