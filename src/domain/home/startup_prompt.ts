import type { Route } from '../../kernel/route'
import { Router } from '../../kernel/router'
import type { DependencyGetter } from '../../kernel/scope'

/** How the user got to the list of cameras. This decides which pages and dialogs open there by themselves. */
export type CamerasPageCommandArg =
  'fromLoginPage' | 'fromRegistrationPage' | 'showAfterWizardBannerPage' | 'showAfterLiveViewActivationPage'

/**
 * The order in which pages and dialogs open by themselves on the home page. `hindrance`: a device has a problem.
 * `runningOut`: a plan's photos or a feeder's feed are running out. At most one `news` or `question` opens a day.
 */
export const startupPromptOrder = ['owed', 'signIn', 'hindrance', 'runningOut', 'news', 'question'] as const

/** Opens the page or dialog that `StartupPrompt.find` has found. Resolves when the user has closed it. */
export type StartupPromptOpener = () => Promise<unknown>

/**
 * A page or dialog of a feature that opens by itself when the home page opens. Export it as `startupPrompt` from a file
 * whose name ends with `startup_prompt.ts`, anywhere in the feature's folder. The home page finds these files
 * automatically.
 */
export interface StartupPrompt {
  readonly place: (typeof startupPromptOrder)[number]
  /**
   * Checks whether the page or dialog should open now, and loads what it needs. Resolves to a function that opens it,
   * or to undefined if there is nothing to show.
   */
  readonly find: (
    get: DependencyGetter,
    from: CamerasPageCommandArg | undefined,
  ) => Promise<StartupPromptOpener | undefined>
}

/**
 * Loads the code of a page, and returns a function that opens the page. Loading the code first means that the user
 * never waits for a page that they haven't requested.
 */
export async function preloadStartupPromptPage<Argument>(
  get: DependencyGetter,
  route: Route<Argument>,
  argument: Argument,
): Promise<StartupPromptOpener> {
  await route.load()
  return () => get(Router).push(route as Route<unknown>, argument)
}
