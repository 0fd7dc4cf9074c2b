import * as z from 'zod/mini'
import { defineUserPreference } from '../../storage/preference_store'

/** Additional videos are sold in packages of this size. */
export const videosPerPackage = 30

/**
 * Whether photos and videos that exceed the plan's limits are bought without asking each time. Reset when the user
 * signs out.
 */
export const automaticMediaPurchasePreference = defineUserPreference('hq_and_od_forced', z.boolean(), false)
