import { deleteAccount, getProfile, refreshToken } from '../../cloud/api_calls/session'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AppLogger } from '../../diagnostics/app_logger'
import { AppFailure } from '../../kernel/failure'
import { type DependencyGetter, provideWhileAppIsOpen } from '../../kernel/scope'
import { DurableStore } from '../../storage/durable_store'
import { UserFolder } from '../../storage/user_folder'
import { deletePendingPaymentRecords, findPaymentOwner } from '../plans/payment_owner'
import { AuthError } from './auth_error'
import { isInvalidCredentialsError, SessionTokenUseCase } from './session_token_use_case'
import { TokenStorageUseCase } from './token_storage_use_case'

const dependenciesOf = (get: DependencyGetter) => ({
  cloud: get(CloudProvider),
  session: get(SessionTokenUseCase),
  tokens: get(TokenStorageUseCase),
  userFolder: get(UserFolder),
  durableStore: get(DurableStore),
})

/**
 * Deletes the user's account on the server. If the response is lost, or the phone ends the app, the next start finds out
 * whether the account was deleted. `AuthUseCase` signs the user out.
 */
export class AccountDeletionUseCase {
  static readonly provided = provideWhileAppIsOpen(get => new AccountDeletionUseCase(dependenciesOf(get)))

  constructor(private readonly services: ReturnType<typeof dependenciesOf>) {}

  /** Whether an account deletion was started and its outcome is still unknown. */
  get isPending(): boolean {
    return this.services.userFolder.deletedAccount !== undefined
  }

  async deleteOnServer(password: string): Promise<void> {
    const email = await this.services.tokens.read('email')
    if (!email) throw new AuthError('error')
    const { cloud, userFolder } = this.services
    const { userSignal } = cloud
    try {
      const owner = await findPaymentOwner(this.services.tokens)
      await userFolder.setDeletedAccount(owner)
      await cloud.send(deleteAccount(email, password, this.services.session.accessToken, () => this.#isAccountGone()))
      // Another window may have started before the server deleted the account, and called `forget`.
      if (!userSignal.aborted) await userFolder.setDeletedAccount(owner)
    } catch (error) {
      const { kind, code } = AppFailure.from(error)
      AppLogger.d(`Failed to remove account ${code ?? kind}`)
      if (kind !== 'unclear') await this.forget()
      throw code === 'InvalidUsernameOrPassword' ? new AuthError('invalidPassword', error) : error
    }
  }

  /** Finds out the outcome of a pending deletion. Rejects with `noToken` if the account was deleted. */
  async settle(): Promise<void> {
    if (!this.isPending) return
    const isGone = await this.#isAccountGone().catch(() => undefined)
    if (isGone) throw new AuthError('noToken')
    if (isGone === false) await this.forget()
  }

  /** Call this when the account exists after all, for example because its user has signed in again. */
  async forget(): Promise<void> {
    await this.services.userFolder.setDeletedAccount(undefined)
  }

  /** Deletes the pending payments of a deleted account. Call this after the sign-out, which deletes everything else. */
  async deletePendingPayments(): Promise<void> {
    const owner = this.services.userFolder.deletedAccount
    if (owner === undefined) return
    try {
      await deletePendingPaymentRecords(owner, this.services.durableStore)
      await this.forget()
    } catch (error) {
      AppLogger.w(`The next start tries again to delete the pending payments: ${error}`)
    }
  }

  /**
   * Whether the server refuses both tokens, which means that the account was probably deleted. Doesn't try the
   * password: a wrong one would count as a failed sign-in.
   */
  async #isAccountGone(): Promise<boolean> {
    const { accessToken } = this.services.session
    try {
      await this.services.cloud.session.send({ ...getProfile(), accessToken })
      return false
    } catch (error) {
      if (AppFailure.from(error).status !== 401) throw error
    }
    const refresh =
      (await this.services.tokens.read('refreshToken')) ?? this.services.tokens.readGuestCredential('refreshToken')
    if (!accessToken || !refresh) throw new AppFailure('unclear', 'Unknown whether the account was deleted')
    try {
      await this.services.session.storeTokens(
        await this.services.cloud.session.send(refreshToken(accessToken, refresh)),
      )
      return false
    } catch (error) {
      // The server refuses the tokens of a deleted account without an error code. A text may come from a gateway.
      const { status, body } = AppFailure.from(error)
      if ((status === 401 && typeof body !== 'string') || isInvalidCredentialsError(error)) return true
      throw error
    }
  }
}
