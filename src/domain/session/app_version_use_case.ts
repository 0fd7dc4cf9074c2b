import * as z from 'zod/mini'
import { getAppVersions } from '../../cloud/api_calls/session'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AppLogger } from '../../diagnostics/app_logger'
import { provideWhileAppIsOpen } from '../../kernel/scope'
import { AppNameAndVersion } from '../../platform/app_name_and_version'
import { definePreferenceForAllUsers, PreferenceStore } from '../../storage/preference_store'
import { compareVersions } from '../../utils/versions'

const lowestVersion = definePreferenceForAllUsers('lowest_app_version', z.string(), '')

/** Checks whether the server still supports this version of the app. */
export class AppVersionUseCase {
  static readonly provided = provideWhileAppIsOpen(
    get => new AppVersionUseCase(get(CloudProvider), get(AppNameAndVersion), get(PreferenceStore)),
  )

  constructor(
    private readonly cloud: CloudProvider,
    private readonly packageInfo: AppNameAndVersion,
    private readonly preferences: Pick<PreferenceStore, 'of' | 'set'>,
  ) {}

  /**
   * Whether this version was too old at the last check. Uses the cached response, so that the start doesn't have to
   * wait for the server.
   */
  get wasUpdateRequired(): boolean {
    return this.#isTooOld(this.preferences.of(lowestVersion).value)
  }

  /** Asks the server whether this version is too old. Resolves to false if the request fails. */
  async isUpdateRequired(): Promise<boolean> {
    try {
      const { Android: lowest } = await this.cloud.send(getAppVersions())
      this.preferences.set(lowestVersion, lowest ?? '')
      return this.#isTooOld(lowest)
    } catch (error) {
      AppLogger.d(`Failed to load the supported app versions: ${error}`)
      return false
    }
  }

  #isTooOld(lowest = ''): boolean {
    return compareVersions(this.packageInfo.version, lowest) < 0
  }
}
