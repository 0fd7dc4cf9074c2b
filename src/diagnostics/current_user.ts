/** Whom the flags are asked for; nobody is known before sign-in. */
export interface FlagUser {
  /** Unknown in demo mode. */
  readonly id?: number | undefined
  readonly email?: string | undefined
  readonly registeredAtSeconds?: number | undefined
  readonly roles?: string | undefined
}

/** What is known of the user, as far as it could be read. */
export interface AnalyticsUser {
  readonly firstName?: string | undefined
  readonly lastName?: string | undefined
  readonly email?: string | undefined
  readonly signedUpAtSeconds?: number | undefined
  readonly ownedCameras: number
  readonly sharedCameras: number
}

/** Who uses the app, as far as flags and reports may know. The session answers it. */
export abstract class CurrentUser {
  /** Also before the cloud has let them in again. */
  abstract getId(): Promise<string | undefined>
  abstract forFlags(): Promise<FlagUser | undefined>
  /** Nobody while no one is signed in. */
  abstract forAnalytics(): Promise<AnalyticsUser | undefined>
}
