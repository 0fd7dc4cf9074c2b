export interface FeatureFlagUser {
  /** Unknown in demo mode. */
  readonly id?: number | undefined
  readonly email?: string | undefined
  readonly registeredAtSeconds?: number | undefined
  readonly roles?: string | undefined
}

/** User properties for analytics. Those that couldn't be loaded are missing. */
export interface AnalyticsUser {
  readonly firstName?: string | undefined
  readonly lastName?: string | undefined
  readonly email?: string | undefined
  readonly signedUpAtSeconds?: number | undefined
  readonly ownedCameras: number
  readonly sharedCameras: number
}

/** Provides the current user to feature flags and analytics, which can't import the session. */
export abstract class CurrentUserProvider {
  /** Resolves to the user's ID, even before the session has been renewed. */
  abstract getId(): Promise<string | undefined>
  abstract forFlags(): Promise<FeatureFlagUser | undefined>
  /** Resolves to undefined if no user is signed in. */
  abstract forAnalytics(): Promise<AnalyticsUser | undefined>
}
