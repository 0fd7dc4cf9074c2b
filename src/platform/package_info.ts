import { inApp } from '../kernel/scope'

declare const __APP_VERSION__: string | undefined
declare const __BUILD_NUMBER__: string | undefined

/** The installed app as the build wrote it. */
export class PackageInfo {
  static readonly provided = inApp(() => PackageInfo.read())

  constructor(
    readonly appName: string,
    readonly version: string,
    readonly buildNumber: string,
  ) {}

  static read(): PackageInfo {
    const isKnown = typeof __APP_VERSION__ === 'string' && typeof __BUILD_NUMBER__ === 'string'
    return isKnown
      ? new PackageInfo('Quarrow Cam', __APP_VERSION__, __BUILD_NUMBER__)
      : new PackageInfo('Quarrow Cam', '6.4.21', '1')
  }
}
