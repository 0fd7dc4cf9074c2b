import { provideWhileAppIsOpen } from '../kernel/scope'

/**
 * Name and version of the app. The version is read from the HTML page. If the code contained it, each release would
 * change that code file, even if nothing else in it is new.
 */
export class AppNameAndVersion {
  static readonly provided = provideWhileAppIsOpen(() => AppNameAndVersion.read())

  constructor(
    readonly appName: string,
    readonly version: string,
    readonly buildNumber: string,
  ) {}

  static read(): AppNameAndVersion {
    const version = globalThis.document?.querySelector<HTMLMetaElement>('meta[name="app-version"]')
    return new AppNameAndVersion('Quarrow Cam', version?.content ?? '6.4.21', version?.dataset.build ?? '1')
  }
}
