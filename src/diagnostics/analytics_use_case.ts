import { AppConfig, httpHeaderAndAnalyticsPrefix } from '../kernel/app_config'
import { type DependencyGetter, provideWhileAppIsOpen } from '../kernel/scope'
import { PushNotificationService } from '../platform/push_service'
import { getTextScale } from '../theme/text_scale'
import { formatUtcDateTime } from '../utils/text'
import { AppLogger } from './app_logger'
import { type AnalyticsUser, CurrentUserProvider } from './current_user'
import { Gatekeeper } from './feature_flags/gatekeeper'
import { type AnalyticsProperties, ProductAnalytics } from './product_analytics'

const userStaysFreshMs = 300_000

const dependenciesOf = (get: DependencyGetter) => ({
  service: get(ProductAnalytics),
  pushService: get(PushNotificationService),
  gatekeeper: get(Gatekeeper),
  /** Resolves to undefined if no user is signed in. */
  readUser: () => get(CurrentUserProvider).forAnalytics(),
  readUserId: () => get(CurrentUserProvider).getId(),
})

/**
 * Sends analytics events with the user's properties, but only for users of the US region, and while the feature flag is
 * on. Before a sign-in, the region of the phone's time zone counts. Events for the push service are always sent.
 * Tracking an event neither throws nor delays the caller.
 */
export class AnalyticsUseCase {
  static readonly provided = provideWhileAppIsOpen(get => new AnalyticsUseCase(dependenciesOf(get)))

  /**
   * Events that haven't been sent yet, because the app is still reading the user properties that each event contains.
   */
  readonly #waiting = new Set<Promise<void>>()
  #user: { properties: AnalyticsProperties; hasCameras: boolean; readAt: number } | undefined
  #reading: Promise<AnalyticsUser | undefined> | undefined
  #userId: string | undefined

  constructor(private readonly services: ReturnType<typeof dependenciesOf>) {}

  get isEnabled(): boolean {
    return AppConfig.region === 'us' && this.services.gatekeeper.isOn('mixpanel')
  }

  track(name: string, properties: AnalyticsProperties = {}): void {
    if (!this.isEnabled) return
    const sending = this.#refreshUser()
      .then(
        () => this.services.service.track(name, { ...properties, ...this.#user?.properties }),
        error => AppLogger.e(`Failed to track event: ${name}`, error),
      )
      .finally(() => this.#waiting.delete(sending))
    this.#waiting.add(sending)
  }

  /**
   * Sends an event to the push service, which selects the recipients of its messages by such events. Unlike other
   * events, these are sent in every region.
   */
  async trackForPush(name: string, properties: AnalyticsProperties = {}): Promise<void> {
    const userId = this.#userId ?? (await this.services.readUserId().catch(() => undefined))
    const user = userId === undefined ? {} : { named_user_id: namedUser(userId) }
    // Existing campaigns expect the live view events without our prefix.
    const eventName = name.startsWith('live_view') ? name : `${httpHeaderAndAnalyticsPrefix}_${name}`
    this.services.pushService.track(eventName, { ...properties, ...user })
  }

  identify(userId: string): void {
    this.#userId = userId
    if (this.isEnabled) this.services.service.identify(userId)
    this.services.pushService.setNamedUser(namedUser(userId))
  }

  /** Sends user properties to the analytics service, by default all of them. */
  async updateUserProperties(properties?: AnalyticsProperties): Promise<void> {
    if (!this.isEnabled) return
    try {
      this.services.service.setUserProperties(properties ?? peopleProperties(await this.services.readUser()))
    } catch (error) {
      AppLogger.e('Analytics: Failed to set user properties', error)
    }
  }

  setUserPropertiesOnce(properties: AnalyticsProperties): void {
    if (this.isEnabled) this.services.service.setUserPropertiesOnce(properties)
  }

  /** Makes the next event load the user's properties again, such as the number of cameras. */
  renewUser(): void {
    if (this.#user) this.#user = { ...this.#user, readAt: -Infinity }
  }

  /** Forgets the user at sign-out. Sends their waiting events first. */
  async reset(): Promise<void> {
    await Promise.all(this.#waiting)
    this.#userId = undefined
    this.#user = undefined
    this.#reading = undefined
    // Don't ask for the region: after the sign-out, it's that of the phone, not of the user.
    this.services.service.reset()
  }

  /**
   * Loads the user's properties if they are outdated. If they are already being loaded, returns at once, and the event
   * uses the cached properties.
   */
  async #refreshUser(): Promise<void> {
    const isFresh = this.#user?.hasCameras && performance.now() - this.#user.readAt < userStaysFreshMs
    if (isFresh || this.#reading) return
    const reading = this.services.readUser()
    this.#reading = reading
    try {
      const user = await reading
      // If the user has signed out while their properties were loading, discard the properties. Otherwise, they would
      // be used for the next user.
      if (this.#reading !== reading) return
      this.#user = user && {
        properties: eventProperties(user),
        hasCameras: user.ownedCameras + user.sharedCameras > 0,
        readAt: performance.now(),
      }
    } finally {
      if (this.#reading === reading) this.#reading = undefined
    }
  }
}

function namedUser(userId: string): string {
  return `${AppConfig.userRegion}_${userId}`
}

function eventProperties(user: AnalyticsUser): AnalyticsProperties {
  return removeUndefinedValues({
    'First Name': user.firstName,
    'Last Name': user.lastName,
    'Email Address': user.email,
    'Number of Owned Cameras': user.ownedCameras,
    'Number of Shared Cameras': user.sharedCameras,
    'SignUp Date': user.signedUpAtSeconds === undefined ? undefined : formatUtcDateTime(user.signedUpAtSeconds),
  })
}

function peopleProperties(user: AnalyticsUser | undefined): AnalyticsProperties {
  const signedUpAt = user?.signedUpAtSeconds
  return removeUndefinedValues({
    $name: user?.firstName,
    $last_name: user?.lastName,
    $email: user?.email,
    $sign_up_date: signedUpAt === undefined ? undefined : formatUtcDateTime(signedUpAt),
    ...getTextSizeAnalyticsProperties(),
  })
}

export function getTextSizeAnalyticsProperties(): AnalyticsProperties {
  const scale = getTextScale()
  return { $system_text_scale: Math.round(scale * 100) / 100, $is_large_text_enabled: scale > 1 }
}

function removeUndefinedValues(properties: AnalyticsProperties): AnalyticsProperties {
  return Object.fromEntries(Object.entries(properties).filter(([, value]) => value !== undefined))
}
