import { AppConfig, httpHeaderAndAnalyticsPrefix } from '../kernel/app_config'
import type { AppNameAndVersion } from '../platform/app_name_and_version'
import type { DeviceInfoManager } from '../platform/device_info'
import type { CloudRequest, HttpInterceptor } from './http_client'

/** Adds headers with the versions of app and operating system. */
export class AppDeviceInfoInterceptor implements HttpInterceptor {
  constructor(
    private readonly packageInfo: AppNameAndVersion,
    private readonly deviceInfo: DeviceInfoManager,
  ) {}

  onRequest({ headers, url }: CloudRequest): undefined {
    const { osVersion } = this.deviceInfo
    headers.set('X-Client-Platform', 'Android')
    headers.set('X-Client-Version', AppConfig.version)
    // The server doesn't expect the following header in requests that renew the session.
    if (!url.pathname.endsWith('/refresh-token'))
      headers.set(`${httpHeaderAndAnalyticsPrefix}-app-version`, this.packageInfo.version)
    headers.set('X-Client-OS-Version', osVersion && `Android ${osVersion}`)
  }
}
