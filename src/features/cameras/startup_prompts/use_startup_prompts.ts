import { useEffect } from 'react'
import type { CamerasPageCommandArg } from '../../../domain/home/startup_prompt'
import { useDependency } from '../../../kernel/page_context'
import { useObservableValue } from '../../../kernel/state'
import { CameraSdIssueController } from '../storage_issue/camera_sd_issue_controller'
import { StartupPromptSequence } from './startup_prompt_sequence'

/** Opens the app's startup prompts on top of the list, then dialogs about cameras with storage problems. */
export function useStartupPrompts(isListThere: boolean, from: CamerasPageCommandArg | undefined): void {
  const sequence = useDependency(StartupPromptSequence)
  const isOver = useObservableValue(sequence.isOver)
  const storageIssues = useDependency(CameraSdIssueController)
  useEffect(() => {
    if (isListThere) void sequence.begin(from)
  }, [sequence, isListThere, from])
  useEffect(() => (isOver ? storageIssues.start() : undefined), [storageIssues, isOver])
}
