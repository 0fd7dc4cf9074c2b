import type { Route } from '../../kernel/route'
import { Router } from '../../kernel/router'
import type { Get } from '../../kernel/scope'

/** How the user came to the list of cameras, which decides what greets them there. */
export type CamerasPageCommandArg =
  'fromLoginPage' | 'fromRegistrationPage' | 'showAfterWizardBannerPage' | 'showAfterLiveViewActivationPage'

/**
 * The order in which the user meets what opens by itself: what is owed, what their sign-in calls for, what keeps a device
 * from working, what runs out.
 * Then one thing a day that can wait: something new, or else a question of ours.
 */
export const entryPlaces = ['owed', 'signIn', 'hindrance', 'runningOut', 'news', 'question'] as const

/** Gives the user what was found. Ends when they have closed it. */
export type Opening = () => Promise<unknown>

/**
 * Something that a feature has to say when the home opens. It stands as `entryStep` in a file of its own whose name ends
 * with `entry_step.ts`, anywhere in the feature's folder: the home finds it there.
 */
export interface EntryStep {
  readonly place: (typeof entryPlaces)[number]
  /** Finds out whether there is something to say. What it shows must be loaded by then. */
  readonly find: (get: Get, from: CamerasPageCommandArg | undefined) => Promise<Opening | undefined>
}

/** Opens a page. Its code comes first: nobody waits for a page that they haven't asked for. */
export async function pageOpening<Argument>(get: Get, route: Route<Argument>, argument: Argument): Promise<Opening> {
  await route.load()
  return () => get(Router).push(route as Route<unknown>, argument)
}
