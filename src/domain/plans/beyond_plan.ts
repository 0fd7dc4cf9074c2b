import * as z from 'zod/mini'
import { userChoice } from '../../storage/choices'

/** How many videos are sold at once. */
export const packageSize = 30

/** Whether the user buys the videos that a plan doesn't have without being asked each time. Ends when they sign out. */
export const buysWithoutAsking = userChoice('hq_and_od_forced', z.boolean(), false)
