import * as z from 'zod/mini'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AppLogger } from '../../diagnostics/app_logger'
import { provideWhileSignedIn } from '../../kernel/scope'
import type { ObservableValue } from '../../kernel/state'
import { isPlanUsable } from '../../models/camera/camera_plan_model'
import { hasPermission } from '../../models/camera/device_access_rights'
import { type DurableRecord, DurableStore } from '../../storage/durable_store'
import { defineUserPreference, PreferenceStore } from '../../storage/preference_store'
import type { DevicePlansStore } from './device_plans'

/** Additional videos are sold in packages of this size. */
export const videosPerPackage = 30

const automaticPurchasePreference = defineUserPreference('hq_and_od_forced', z.boolean(), false)

/** Set while automatic purchases are switched off. */
const switchedOff: DurableRecord<boolean | undefined> = {
  key: 'automatic_purchases_off',
  kind: z.optional(z.boolean()),
  byDefault: undefined,
}

/**
 * Whether videos that exceed the plan's limits are bought without asking each time. Photos are never bought. Reset when
 * the user signs out.
 */
export class AutomaticMediaPurchases {
  static readonly provided = provideWhileSignedIn(
    get =>
      new AutomaticMediaPurchases(
        get(PreferenceStore),
        // The demo must not change the choice of a user whose app is locked, and who continues afterwards.
        get(CloudProvider).isDemoMode ? undefined : get(DurableStore),
        // Loaded when it's needed, since the home page shouldn't wait for the code for plans.
        async () => get((await import('./device_plans')).DevicePlansStore),
      ),
  )

  constructor(
    private readonly preferences: PreferenceStore,
    private readonly durableStore: Pick<DurableStore, 'read' | 'change'> | undefined,
    private readonly loadPlans: () => Promise<Pick<DevicePlansStore, 'fetchCurrent'>>,
  ) {}

  get isOn(): ObservableValue<boolean> {
    return this.preferences.of(automaticPurchasePreference)
  }

  /**
   * Whether to buy a video of this camera without asking, after the server has refused to send it. Never for shared
   * cameras, since only a camera's owner can buy videos for it. Also not if the camera has no usable plan: the server
   * refuses the video for that reason then, and the camera couldn't send it.
   */
  async isAllowedFor(id: string, camera: Parameters<typeof hasPermission>[0]): Promise<boolean> {
    if (!hasPermission(camera, 'changeSubscription') || !(await this.refresh())) return false
    try {
      const plans = await this.loadPlans()
      return isPlanUsable(await plans.fetchCurrent(id))
    } catch (error) {
      AppLogger.d(`No video is bought, because the camera’s plan can’t be loaded: ${error}`)
      return false
    }
  }

  /**
   * Resolves to whether automatic purchases are really on. If the phone ended the app right after the user had switched
   * them off, the preference is on again, and this method corrects it. Also false if that can't be found out: the app
   * then asks the user.
   */
  async refresh(): Promise<boolean> {
    if (!this.isOn.value) return false
    try {
      if (!(await this.durableStore?.read(switchedOff))) return true
      this.preferences.set(automaticPurchasePreference, false)
    } catch (error) {
      AppLogger.w(`Unknown whether automatic purchases were switched off: ${error}`)
    }
    return false
  }

  async set(isOn: boolean): Promise<void> {
    this.preferences.set(automaticPurchasePreference, isOn)
    await this.durableStore
      ?.change(switchedOff, () => (isOn ? undefined : true))
      .catch(error => AppLogger.w(`The choice of automatic purchases may get lost: ${error}`))
  }
}
