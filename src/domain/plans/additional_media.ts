import * as z from 'zod/mini'
import { userChoice } from '../../storage/choices'

/** Additional videos are sold in packages of this size. */
export const videosPerPackage = 30

/**
 * Whether photos and videos that exceed the plan's limits are bought without asking each time. Reset when the user
 * signs out.
 */
export const autoBuysMedia = userChoice('hq_and_od_forced', z.boolean(), false)
