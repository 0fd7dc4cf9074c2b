import { AppLogger } from '../../../diagnostics/app_logger'
import { type EntryStep, entryStepOrder } from '../../../domain/home/entry_step'

const files = import.meta.glob<EntryStep>('../../**/*entry_step.ts', { import: 'entryStep' })

/**
 * Loads the steps of all features, which open pages and dialogs after the app has started. Returns them in the order in
 * which they should run. Steps that can't be loaded are skipped.
 */
export async function loadEntrySteps(): Promise<readonly EntryStep[]> {
  const steps = await Promise.all(
    Object.entries(files).map(([file, load]) =>
      load().catch(error => {
        AppLogger.w(`Failed to load ${file}: ${error}`)
        return undefined
      }),
    ),
  )
  const placeOf = ({ place }: EntryStep) => entryStepOrder.indexOf(place)
  return steps.filter(step => step !== undefined).sort((a, b) => placeOf(a) - placeOf(b))
}
