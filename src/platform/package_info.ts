import { inApp } from '../kernel/scope'

/** The installed app, as its page tells. In the code a new number would make each release a new file. */
export class PackageInfo {
  static readonly provided = inApp(() => PackageInfo.read())

  constructor(
    readonly appName: string,
    readonly version: string,
    readonly buildNumber: string,
  ) {}

  static read(): PackageInfo {
    const told = globalThis.document?.querySelector<HTMLMetaElement>('meta[name="app-version"]')
    return new PackageInfo('Quarrow Cam', told?.content ?? '6.4.21', told?.dataset.build ?? '1')
  }
}
