import { phoneTimeZone } from '../utils/phone_time_zone'
import { settings } from './settings'

export type UserRegion = 'us' | 'eu'
type ChosenHost = 'dev' | 'test' | 'staging' | 'prod'

const environmentTags = { dev: 'QC-DEV', test: 'QC-TESTING', staging: 'QC-STAGE', prod: 'QC-PROD' } as const
const unknownVersion = '6.0.0.1'

/** The word that marks our own names at outside services: headers, tags, events. */
export const namespace = 'varnel'

/** The environment that this build was made for. */
export const buildEnvironmentTag = environmentTags.prod

/**
 * What the whole app reads without asking the container: whose cloud it talks to and how the user writes money.
 * Sign-in and start-up write it; what lies below them must read it at each use, since a sign-in can change it.
 */
export const AppConfig = {
  userRegion: 'us' as UserRegion,
  chosenHost: undefined as ChosenHost | undefined,
  /** Base address of the user's own cloud. */
  hostUrl: undefined as string | undefined,
  appVersion: undefined as string | undefined,
  appVersionWithBuild: undefined as string | undefined,
  currency: 'USD' as 'USD' | 'EUR',
  numberLocale: 'en-US',

  loadAppVersion({ version, buildNumber }: { version: string; buildNumber: string }): void {
    this.appVersion ??= `${version}.${buildNumber}`
    this.appVersionWithBuild ??= `${version} (${buildNumber})`
  },

  /** Where the phone is, as far as its clock tells. Nobody is asked for their position. */
  get phoneRegion(): UserRegion {
    return phoneTimeZone().startsWith('Europe') ? 'eu' : 'us'
  },
  /** Whose terms and support are meant. Who isn't signed in has no region of their own yet. */
  get region(): UserRegion {
    return this.hostUrl === undefined ? this.phoneRegion : this.userRegion
  },
  get version(): string {
    return this.appVersion ?? unknownVersion
  },
  /** For people: tells the build, and the environment unless it is the real one. */
  get versionLabel(): string {
    const version = this.appVersionWithBuild ?? this.version
    return this.environment === 'prod' ? version : `${version} [${environmentTags[this.environment]}]`
  },
  get environment(): ChosenHost {
    return this.chosenHost ?? 'prod'
  },
  get cloudHost(): string {
    return settings.cloudHosts[this.environment]
  },
  get lookupHost(): string {
    return settings.lookupHosts[this.environment]
  },
  get mediaHost(): string {
    return settings.mediaHosts[this.environment]
  },
  get webHost(): string {
    return settings.webHosts[this.environment]
  },
}
