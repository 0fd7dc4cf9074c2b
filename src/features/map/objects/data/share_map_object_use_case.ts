/*
 * Makes a map object available through the server, then builds a web link from its ID and the
 * current user's ID, with the user's name for display. The user ID and the server call are
 * required, while the name is optional.
 */
import { shareMapObject } from '../../../../cloud/api_calls/map_markers_lines_and_areas'
import { CloudProvider } from '../../../../cloud/cloud_provider'
import { AppLogger } from '../../../../diagnostics/app_logger'
import { CurrentUserProvider } from '../../../../diagnostics/current_user'
import { ProfileUseCase } from '../../../../domain/session/profile_use_case'
import { appBuildTimeSettings } from '../../../../kernel/build_time_settings'
import { AppFailure } from '../../../../kernel/failure'
import { provideWhileSignedIn } from '../../../../kernel/scope'

/** Shares a marker, line or area by link. */
export class ShareMapObjectUseCase {
  static readonly provided = provideWhileSignedIn(
    get => new ShareMapObjectUseCase(get(CloudProvider), get(CurrentUserProvider), get(ProfileUseCase)),
  )

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly user: Pick<CurrentUserProvider, 'getId'>,
    private readonly profiles: Pick<ProfileUseCase, 'getProfile'>,
  ) {}

  /** Shares the object and returns its link. Rejects if the server refuses, since the link wouldn't work. */
  async linkTo(markerId: string): Promise<{ readonly link: string; readonly userName: string }> {
    const userId = await this.user.getId()
    // Checked before the request, so nothing is shared when no complete link could be built.
    if (!userId) throw new AppFailure('unexpected', 'No user ID for the link to a map object')
    await this.cloud.send(shareMapObject(markerId))
    // A failed profile request is only logged, since the link works without a name; `userName` is
    // then an empty string.
    const profile = await this.profiles.getProfile().catch(error => AppLogger.d(`Error fetching the user: ${error}`))
    const link = new URL('/open-app/markers', appBuildTimeSettings.webHosts.prod)
    link.searchParams.set('markerId', markerId)
    link.searchParams.set('userId', userId)
    // Dropping missing parts avoids stray spaces: with only a first name, the result is just that
    // name.
    return { link: link.href, userName: [profile?.name, profile?.lastName].filter(Boolean).join(' ') }
  }
}
