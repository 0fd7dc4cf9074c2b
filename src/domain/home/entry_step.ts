import type { Route } from '../../kernel/route'
import { Router } from '../../kernel/router'
import type { Get } from '../../kernel/scope'

/** How the user got to the list of cameras. This decides which pages and dialogs open there by themselves. */
export type CamerasPageCommandArg =
  'fromLoginPage' | 'fromRegistrationPage' | 'showAfterWizardBannerPage' | 'showAfterLiveViewActivationPage'

/**
 * The order in which pages and dialogs open by themselves when the home page opens: unpaid bills, dialogs about signing
 * in, problems of devices, and whatever is running out. News and questions to the user can wait, so at most one of them
 * is shown a day.
 */
export const entryStepOrder = ['owed', 'signIn', 'hindrance', 'runningOut', 'news', 'question'] as const

/** Opens the page or dialog that `EntryStep.find` has found. Resolves when the user has closed it. */
export type ShowEntryPage = () => Promise<unknown>

/**
 * A page or dialog of a feature that opens by itself when the home page opens. Export it as `entryStep` from a file
 * whose name ends with `entry_step.ts`, anywhere in the feature's folder. The home page finds these files
 * automatically.
 */
export interface EntryStep {
  readonly place: (typeof entryStepOrder)[number]
  /** Checks whether there is something to show, and loads it. Resolves to a function that opens it, or undefined. */
  readonly find: (get: Get, from: CamerasPageCommandArg | undefined) => Promise<ShowEntryPage | undefined>
}

/**
 * Loads the code of a page, and returns a function that opens the page. Loading the code first means that the user
 * never waits for a page that they haven't requested.
 */
export async function prepareEntryPage<Argument>(
  get: Get,
  route: Route<Argument>,
  argument: Argument,
): Promise<ShowEntryPage> {
  await route.load()
  return () => get(Router).push(route as Route<unknown>, argument)
}
