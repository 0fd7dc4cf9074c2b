import { useState } from 'react'
import * as z from 'zod/mini'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { getFeedingProgramAnalyticsProperties } from '../../../domain/feeders/feeder_analytics'
import { commonTexts } from '../../../kernel/common_texts'
import { type DialogProps, Feedback } from '../../../kernel/feedback'
import { useDependency } from '../../../kernel/page_context'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { FeederProgramModel } from '../../../models/feeders/feeder_program'
import { defineUserPreference, PreferenceStore } from '../../../storage/preference_store'
import { CheckBox } from '../../../widgets/fields/check_box'
import { DialogTextButton, PlainDialog } from '../../../widgets/frames/dialog_frames'
import { FeederProgramBloc } from './feeder_program_bloc'
import { feederPlannerTexts as texts } from './planner_texts'

const confirmsDeletion = defineUserPreference('needShowDeleteDialogKey', z.boolean(), true)

/** Returns a function that deletes a program. It asks for confirmation, unless the user has turned that off. */
export function useFeedingProgramDeletion(feeder: AppCameraModel): (program: FeederProgramModel) => Promise<boolean> {
  const feedback = useDependency(Feedback)
  const preferences = useDependency(PreferenceStore)
  const analytics = useDependency(AnalyticsUseCase)
  const bloc = useDependency(FeederProgramBloc)
  return async program => {
    const track = (event: string) => analytics.track(event, getFeedingProgramAnalyticsProperties(feeder))
    track('Delete Program')
    if (preferences.of(confirmsDeletion).value) {
      track('Delete Program_PopUp')
      const choice = await feedback.dialog(ProgramDeletionDialog, { name: program.name })
      track(choice ? 'Delete Program_PopUp_Delete' : 'Delete Program_PopUp_Cancel')
      if (!choice) return false
      if (choice === 'andDontAskAgain') {
        track('Delete Program_PopUp_Don’t show again')
        preferences.set(confirmsDeletion, false)
      }
    }
    return bloc.deleteProgram(program)
  }
}

type DeletionChoice = 'delete' | 'andDontAskAgain'

function ProgramDeletionDialog({ argument: { name }, close }: DialogProps<{ readonly name: string }, DeletionChoice>) {
  const [isChecked, setIsChecked] = useState(false)
  const { title, message, dontAskAgain } = texts.deletion
  return (
    <PlainDialog
      title={title}
      actions={
        <>
          <DialogTextButton label={commonTexts.actionCancel} onPressed={() => close()} />
          <DialogTextButton
            label={texts.delete}
            tone="danger"
            onPressed={() => close(isChecked ? 'andDontAskAgain' : 'delete')}
          />
        </>
      }
      check={<CheckBox label={dontAskAgain} isOn={isChecked} onChange={setIsChecked} />}
    >
      {message(name)}
    </PlainDialog>
  )
}
