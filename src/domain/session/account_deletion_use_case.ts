import { deleteAccount, getProfile, refreshToken } from '../../cloud/api_calls/session'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AppLogger } from '../../diagnostics/app_logger'
import { AppFailure } from '../../kernel/failure'
import { provideWhileAppIsOpen } from '../../kernel/scope'
import { DeletionMarks } from '../../storage/deletion_marks'
import { DurableStore } from '../../storage/durable_store'
import { PreferenceStore } from '../../storage/preference_store'
import { deletePendingPaymentRecords, findPaymentOwner } from '../plans/payment_owner'
import { ConfigurationUseCase } from './app_configuration_use_case'
import { AuthError } from './auth_error'
import { BiometryUseCase } from './biometry_use_case'
import { isInvalidCredentialsError, SessionTokenUseCase } from './session_token_use_case'
import { TokenStorageUseCase } from './token_storage_use_case'

/**
 * Deletes the user's account on the server. If the response is lost, or the phone ends the app, the next start finds out
 * whether the account was deleted. `AuthUseCase` signs the user out.
 */
export class AccountDeletionUseCase {
  static readonly provided = provideWhileAppIsOpen(
    get =>
      new AccountDeletionUseCase(
        get(CloudProvider),
        get(SessionTokenUseCase),
        get(TokenStorageUseCase),
        get(DeletionMarks),
        get(DurableStore),
        get(PreferenceStore),
        get(ConfigurationUseCase),
        get(BiometryUseCase),
      ),
  )

  constructor(
    private readonly cloud: CloudProvider,
    private readonly session: SessionTokenUseCase,
    private readonly tokens: TokenStorageUseCase,
    private readonly marks: DeletionMarks,
    private readonly durableStore: DurableStore,
    private readonly preferences: PreferenceStore,
    private readonly configuration: ConfigurationUseCase,
    private readonly biometry: BiometryUseCase,
  ) {}

  /** Whether an account deletion was started and its outcome is still unknown. */
  async isPending(): Promise<boolean> {
    return (await this.marks.read('account_deletion')) !== undefined
  }

  async deleteOnServer(password: string): Promise<void> {
    const email = await this.tokens.read('email')
    if (!email) throw new AuthError('error')
    try {
      await this.marks.write('account_deletion', await findPaymentOwner(this.tokens))
      await this.cloud.send(deleteAccount(email, password, this.session.accessToken, () => this.#isAccountGone()))
    } catch (error) {
      const { kind, code } = AppFailure.from(error)
      AppLogger.d(`Failed to remove account ${code ?? kind}`)
      if (kind !== 'unclear') await this.forget()
      throw code === 'InvalidUsernameOrPassword' ? new AuthError('invalidPassword', error) : error
    }
  }

  /** Finds out the outcome of a pending deletion. Rejects with `noToken` if the account was deleted. */
  async settle(): Promise<void> {
    if (!(await this.isPending())) return
    const isGone = await this.#isAccountGone().catch(() => undefined)
    if (isGone) throw new AuthError('noToken')
    if (isGone === false) await this.forget()
  }

  /** Call this when the account exists after all, for example because its user has signed in again. */
  async forget(): Promise<void> {
    await this.marks.write('account_deletion', undefined)
  }

  /** Deletes the data that a sign-out keeps for the next sign-in, such as the email address. */
  async deleteRemainingData(): Promise<void> {
    const owner = await this.marks.read('account_deletion')
    if (owner !== undefined) {
      await deletePendingPaymentRecords(owner, this.durableStore).catch(error => AppLogger.w(`${error}`))
    }
    await this.tokens.write({ email: undefined })
    await this.biometry.clearLastOffer()
    await this.configuration.reset()
    this.preferences.giveLastingTo(undefined)
    await this.forget()
  }

  /**
   * Whether the server refuses both tokens, which means that the account was probably deleted. Doesn't try the
   * password: a wrong one would count as a failed sign-in.
   */
  async #isAccountGone(): Promise<boolean> {
    const { accessToken } = this.session
    try {
      await this.cloud.session.send({ ...getProfile(), accessToken })
      return false
    } catch (error) {
      if (AppFailure.from(error).status !== 401) throw error
    }
    const refresh = (await this.tokens.read('refreshToken')) ?? this.tokens.readGuestCredential('refreshToken')
    if (!accessToken || !refresh) throw new AppFailure('unclear', 'Unknown whether the account was deleted')
    try {
      await this.session.storeTokens(await this.cloud.session.send(refreshToken(accessToken, refresh)))
      return false
    } catch (error) {
      if (isInvalidCredentialsError(error)) return true
      throw error
    }
  }
}
