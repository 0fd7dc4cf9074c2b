import { inApp } from '../kernel/scope'

/** Name and version of the app. The version is in the HTML page: in the code, each release would change its file. */
export class PackageInfo {
  static readonly provided = inApp(() => PackageInfo.read())

  constructor(
    readonly appName: string,
    readonly version: string,
    readonly buildNumber: string,
  ) {}

  static read(): PackageInfo {
    const version = globalThis.document?.querySelector<HTMLMetaElement>('meta[name="app-version"]')
    return new PackageInfo('Quarrow Cam', version?.content ?? '6.4.21', version?.dataset.build ?? '1')
  }
}
