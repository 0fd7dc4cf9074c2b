import { AppConfig, headerAndEventNamePrefix } from '../kernel/app_config'
import type { DeviceInfoManager } from '../platform/device_info'
import type { PackageInfo } from '../platform/package_info'
import type { CloudRequest, HttpInterceptor } from './http_client'

/** Adds headers with the versions of app and operating system. */
export class AppDeviceInfoInterceptor implements HttpInterceptor {
  constructor(
    private readonly packageInfo: PackageInfo,
    private readonly deviceInfo: DeviceInfoManager,
  ) {}

  onRequest({ headers, url }: CloudRequest): undefined {
    const { osVersion } = this.deviceInfo
    headers.set('X-Client-Platform', 'Android')
    headers.set('X-Client-Version', AppConfig.version)
    // The server doesn't expect the following header in requests that renew the session.
    if (!url.pathname.endsWith('/refresh-token'))
      headers.set(`${headerAndEventNamePrefix}-app-version`, this.packageInfo.version)
    headers.set('X-Client-OS-Version', osVersion && `Android ${osVersion}`)
  }
}
