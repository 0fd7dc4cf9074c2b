import { AppLogger } from '../../../diagnostics/app_logger'
import { type StartupPrompt, startupPromptOrder } from '../../../domain/home/startup_prompt'

const files = import.meta.glob<StartupPrompt>('../../**/*startup_prompt.ts', { import: 'startupPrompt' })

/**
 * Loads the startup prompts of all features. A startup prompt opens a page or dialog after the app has started.
 * Returns the prompts in the order in which they should run, without those that can't be loaded.
 */
export async function loadStartupPrompts(): Promise<readonly StartupPrompt[]> {
  const prompts = await Promise.all(
    Object.entries(files).map(([file, load]) =>
      load().catch(error => {
        AppLogger.w(`Failed to load ${file}: ${error}`)
        return undefined
      }),
    ),
  )
  const placeOf = ({ place }: StartupPrompt) => startupPromptOrder.indexOf(place)
  return prompts.filter(prompt => prompt !== undefined).sort((a, b) => placeOf(a) - placeOf(b))
}
