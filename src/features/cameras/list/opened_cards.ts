import * as z from 'zod/mini'
import { userChoice } from '../../../storage/choices'

/** The devices whose cards show what they can do. */
export const openedCards = userChoice('expand_devices', z.array(z.string()), [])
