import { CloudProvider } from '../../cloud/cloud_provider'
import { AppLogger } from '../../diagnostics/app_logger'
import { type AnalyticsUser, CurrentUserProvider, type FeatureFlagUser } from '../../diagnostics/current_user'
import { type DependencyGetter, provideWhileAppIsOpen } from '../../kernel/scope'
import { UserFolder } from '../../storage/user_folder'
import { waitForResultOrTimeout } from '../../utils/wait_for_result_or_timeout'
import { camerasTableName } from '../devices/stored_on_phone/device_table_names'
import { ProfileUseCase } from './profile_use_case'
import { SessionTokenUseCase } from './session_token_use_case'
import { TokenStorageUseCase } from './token_storage_use_case'

/** iPhones may cut off the database in the background. Events wait for it, and the sign-out waits for events. */
const databaseTimeoutMs = 3000

const dependenciesOf = (get: DependencyGetter) => ({
  cloud: get(CloudProvider),
  tokens: get(TokenStorageUseCase),
  session: get(SessionTokenUseCase),
  profile: get(ProfileUseCase),
  userFolder: get(UserFolder),
})

/** Describes the current user to feature flags and analytics. */
export class SignedInUserProvider extends CurrentUserProvider {
  static readonly provided = provideWhileAppIsOpen(get => new SignedInUserProvider(dependenciesOf(get)))

  constructor(private readonly services: ReturnType<typeof dependenciesOf>) {
    super()
  }

  getId(): Promise<string | undefined> {
    return this.services.tokens.read('userId')
  }

  async forFlags(): Promise<FeatureFlagUser | undefined> {
    const { tokens } = this.services
    const id = await tokens.getStoredUserId()
    // When the app starts, the phone still knows the user ID from the last session. But the profile can only be
    // loaded once there is an access token.
    const isSignedIn = id !== undefined && this.services.session.accessToken
    if (!isSignedIn && !this.services.cloud.isDemoMode) return undefined
    const { email, registrationUnixDate } = await this.services.profile.getProfile()
    return { id, email, registeredAtSeconds: registrationUnixDate, roles: await tokens.read('roles') }
  }

  async forAnalytics(): Promise<AnalyticsUser | undefined> {
    if (!this.services.session.accessToken) return undefined
    // Without these values, events are still worth sending.
    const logFailure = (error: unknown) => AppLogger.e('Failed to load the user’s data for analytics', error)
    const readCameras = async () => this.services.userFolder.current.value?.database.getAll(camerasTableName)
    const [profile, cameras = []] = await Promise.all([
      this.services.profile.getProfile().catch(logFailure),
      waitForResultOrTimeout(readCameras().catch(logFailure), databaseTimeoutMs),
    ])
    const owned = cameras.filter(camera => !camera.isForeign).length
    return {
      firstName: profile?.name,
      lastName: profile?.lastName,
      email: profile?.email,
      signedUpAtSeconds: profile?.registrationUnixDate,
      ownedCameras: owned,
      sharedCameras: cameras.length - owned,
    }
  }
}
