import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { Feedback } from '../../kernel/feedback'
import { useDependency, useRouter } from '../../kernel/page_context'
import type { CameraGroupModel } from '../../models/camera/camera_group_model'
import { TextField } from '../../widgets/fields/text_field'
import { Button } from '../../widgets/touch/button'
import { getCameraGroupNameError, maxGroupNameLength } from './group_name_error'
import { editCameraGroupRoute } from './groups_routes'
import { groupsTexts as texts } from './groups_texts'
import { MyGroupsBloc } from './my_groups_bloc'
import styles from './new_group_field.module.css'

interface NewGroupFieldProps {
  readonly groups: readonly CameraGroupModel[]
  /** The name that the user has typed. */
  readonly name: string
  readonly onName: (name: string) => void
  readonly isAdding: boolean
  readonly onAdding: (isAdding: boolean) => void
}

/** Creates a group with a new, unique name. */
export function NewGroupField({ groups, name, onName, isAdding, onAdding }: NewGroupFieldProps) {
  const bloc = useDependency(MyGroupsBloc)
  const router = useRouter()
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  const nameError = getCameraGroupNameError(name, groups)

  const add = async () => {
    if (nameError || isAdding) return
    analytics.track('Profile_My Group_Add', { 'Group Name': name.trim() })
    feedback.clearMessage()
    onAdding(true)
    const isStillHere = feedback.rememberPlace()
    try {
      const group = await bloc.createGroup(name.trim())
      onName('')
      // Open the new group, so that the user can add devices without looking for the group in the list.
      if (group && isStillHere()) void router.push(editCameraGroupRoute, { group })
      else feedback.showMessage(texts.added(name.trim()), { type: 'successful' })
    } catch (error) {
      // The name stays in the field for another attempt.
      feedback.showFailure(error, texts.cameraEditGroupErrorMessage.canNotAdd)
    } finally {
      onAdding(false)
    }
  }
  return (
    <form
      className={styles.form}
      onSubmit={event => {
        event.preventDefault()
        void add()
      }}
    >
      <TextField
        label={texts.cameraGroupAddTitle}
        value={name}
        maxLength={maxGroupNameLength}
        autoComplete="off"
        enterKeyHint="done"
        readOnly={isAdding}
        error={nameError === 'taken' && !isAdding ? texts.cameraEditGroupErrorMessage.hasAlreadyExist : undefined}
        onValue={onName}
        end={
          <Button type="submit" disabled={nameError !== undefined && !isAdding} isWorking={isAdding}>
            {texts.actionAdd}
          </Button>
        }
      />
    </form>
  )
}
