import { getPhoneTimeZone, isEuropeanTimeZone } from '../utils/phone_time_zone'
import { appBuildTimeSettings } from './build_time_settings'

export type UserRegion = 'us' | 'eu'
type ChosenHost = 'dev' | 'test' | 'staging' | 'prod'

const environmentTags = { dev: 'QC-DEV', test: 'QC-TESTING', staging: 'QC-STAGE', prod: 'QC-PROD' } as const
const unknownVersion = '6.0.0.1'

/** Prefix of our own HTTP headers, and of our tags and events in third-party services. */
export const httpHeaderAndAnalyticsPrefix = 'varnel'

export const appEnvironmentName = environmentTags.prod

/**
 * Global state that is read without dependency injection: region, server, currency. Start-up and sign-in write it. Read
 * it at each use instead of storing a copy, since a sign-in can change it.
 */
export const AppConfig = {
  userRegion: 'us' as UserRegion,
  chosenHost: undefined as ChosenHost | undefined,
  /** Base URL of the server for the user's region. Undefined for a user who isn't signed in. */
  hostUrl: undefined as string | undefined,
  appVersion: undefined as string | undefined,
  appVersionWithBuild: undefined as string | undefined,
  currency: 'USD' as 'USD' | 'EUR',
  numberLocale: 'en-US',

  loadAppVersion({ version, buildNumber }: { version: string; buildNumber: string }): void {
    this.appVersion ??= `${version}.${buildNumber}`
    this.appVersionWithBuild ??= `${version} (${buildNumber})`
  },

  /** Region according to the phone's time zone, which needs no location permission. */
  get phoneRegion(): UserRegion {
    return isEuropeanTimeZone(getPhoneTimeZone()) ? 'eu' : 'us'
  },
  /** Region whose terms and support apply: the user's region or, before sign-in, the phone's. */
  get region(): UserRegion {
    return this.hostUrl === undefined ? this.phoneRegion : this.userRegion
  },
  get version(): string {
    return this.appVersion ?? unknownVersion
  },
  /** Version as shown to users: with the build number, and with the environment unless it is production. */
  get versionLabel(): string {
    const version = this.appVersionWithBuild ?? this.version
    return this.environment === 'prod' ? version : `${version} [${environmentTags[this.environment]}]`
  },
  get environment(): ChosenHost {
    return this.chosenHost ?? 'prod'
  },
  get cloudHost(): string {
    return appBuildTimeSettings.cloudHosts[this.environment]
  },
  get lookupHost(): string {
    return appBuildTimeSettings.lookupHosts[this.environment]
  },
  get mediaHost(): string {
    return appBuildTimeSettings.mediaHosts[this.environment]
  },
  get webHost(): string {
    return appBuildTimeSettings.webHosts[this.environment]
  },
}
