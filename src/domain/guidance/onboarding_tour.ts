import { filter, firstValueFrom, map, take, timeout } from 'rxjs'
import * as z from 'zod/mini'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AppLogger } from '../../diagnostics/app_logger'
import { Gatekeeper } from '../../diagnostics/feature_flags/gatekeeper'
import { provideWhileSignedIn } from '../../kernel/scope'
import { definePreferenceForAllUsers, type PreferenceDefinition, PreferenceStore } from '../../storage/preference_store'
import { LocalCamerasUseCase } from '../devices/stored_on_phone/local_cameras_use_case'

/** The parts of the tour, with the stored keys that tell whether they are finished. */
const finishedKeys = {
  home: 'coachmark_home_finished',
  qr: 'coachmark_qr_finished',
  deviceInfo: 'coachmark_device_info_finished',
  plan: 'coachmark_plan_finished',
  payment: 'coachmark_payment_finished',
} as const

export type OnboardingTourPart = keyof typeof finishedKeys

const isFirstRun = definePreferenceForAllUsers('onboarding_coachmarks_is_initial_run', z.boolean(), true)
const isAllowed = definePreferenceForAllUsers('onboarding_coachmarks_allowed', z.boolean(), false)
export const defineTourPartCompletionPreference = (segment: OnboardingTourPart): PreferenceDefinition<boolean> =>
  definePreferenceForAllUsers(finishedKeys[segment], z.boolean(), false)

const devicesTimeoutMs = 3000

/** The tour for new users: those who had no device when the app first checked. Each part is shown once per phone. */
export class OnboardingCoachmarkTour {
  static readonly provided = provideWhileSignedIn(
    get =>
      new OnboardingCoachmarkTour(get(Gatekeeper), get(PreferenceStore), get(LocalCamerasUseCase), get(CloudProvider)),
  )

  #decision: Promise<void> | undefined

  constructor(
    private readonly flags: Pick<Gatekeeper, 'isOn'>,
    private readonly preferences: Pick<PreferenceStore, 'of' | 'set'>,
    private readonly devices: Pick<LocalCamerasUseCase, 'cameras'>,
    private readonly cloud: Pick<CloudProvider, 'isDemoMode'>,
  ) {}

  async shouldShow(segment: OnboardingTourPart): Promise<boolean> {
    // No tour in demo mode, since the devices don't belong to the user.
    if (!this.flags.isOn('onboardingCoachMarks') || this.cloud.isDemoMode) return false
    if (this.preferences.of(isFirstRun).value) {
      this.#decision ??= this.#decide().finally(() => {
        this.#decision = undefined
      })
      await this.#decision
    }
    return (
      this.preferences.of(isAllowed).value && !this.preferences.of(defineTourPartCompletionPreference(segment)).value
    )
  }

  /**
   * Marks a part of the tour as finished, so that it isn't shown anymore. Also call this when the user has used the
   * explained control without the tour.
   */
  finish(segment: OnboardingTourPart): void {
    this.preferences.set(defineTourPartCompletionPreference(segment), true)
  }

  /**
   * Decides whether the user gets the tour: only if they have no devices yet. If the devices don't load in time,
   * decides nothing.
   */
  async #decide(): Promise<void> {
    const counts = this.devices.cameras.records.pipe(
      map(cameras => cameras?.length),
      filter(count => count !== undefined),
      take(1),
      timeout(devicesTimeoutMs),
    )
    const count = await firstValueFrom(counts).catch(() => undefined)
    if (count === undefined) return
    AppLogger.d(`[Coachmark] initOnce: camerasPresent=${count > 0}, allowing=${count === 0}`)
    this.preferences.set(isAllowed, count === 0)
    this.preferences.set(isFirstRun, false)
  }
}
