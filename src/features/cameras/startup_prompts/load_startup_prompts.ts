import { AppLogger } from '../../../diagnostics/app_logger'
import { type StartupPrompt, startupPromptOrder } from '../../../domain/home/startup_prompt'

const files = import.meta.glob<StartupPrompt>('../../**/*startup_prompt.ts', { import: 'startupPrompt' })

/**
 * Loads the prompts of all features, which open pages and dialogs after the app has started. Returns them in the order in
 * which they should run. Steps that can't be loaded are skipped.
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
