import { CloudProvider } from '../../cloud/cloud_provider'
import { getAppVersions } from '../../cloud/operations/session'
import { AppLogger } from '../../diagnostics/app_logger'
import { inApp } from '../../kernel/scope'
import { PackageInfo } from '../../platform/package_info'
import { compareVersions } from '../../utils/versions'

/** Knows whether the cloud still speaks with this version of the app. */
export class AppVersionUseCase {
  static readonly provided = inApp(get => new AppVersionUseCase(get(CloudProvider), get(PackageInfo)))

  constructor(
    private readonly cloud: CloudProvider,
    private readonly packageInfo: PackageInfo,
  ) {}

  /** Without an answer the app goes on as if all were well. */
  async isUpdateRequired(): Promise<boolean> {
    try {
      const { Android: lowest } = await this.cloud.send(getAppVersions())
      return lowest !== undefined && compareVersions(this.packageInfo.version, lowest) < 0
    } catch (error) {
      AppLogger.d(`The allowed app versions are unknown: ${error}`)
      return false
    }
  }
}
