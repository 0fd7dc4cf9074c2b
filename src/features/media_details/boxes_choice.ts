import * as z from 'zod/mini'
import { phoneChoice } from '../../storage/choices'

/** Whether the user wants to see frames around the animals on photos. */
export const areBoxesShown = phoneChoice('bounding_boxes_showing', z.boolean(), false)
