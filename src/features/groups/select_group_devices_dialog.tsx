import { useState } from 'react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import type { DialogProps } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { CheckboxRow } from '../../widgets/fields/radio_and_checkbox_rows'
import { EditorDialog } from '../../widgets/frames/editor_dialog'
import { groupsTexts as texts } from './groups_texts'
import styles from './select_group_devices_dialog.module.css'

interface DialogArgument {
  readonly groupName: string
  readonly cameras: readonly AppCameraModel[]
  readonly selected: readonly string[]
  /**
   * Saves the IDs of the selected devices, in the order of `cameras`. The list may be empty. Resolves to whether it was
   * saved.
   */
  readonly save: (chosen: readonly string[]) => Promise<boolean>
}

/**
 * Lets the user select the devices of a group. The dialog stays open if saving fails, so that the selection isn't
 * lost.
 */
export function SelectGroupDevicesDialog({ argument, close }: DialogProps<DialogArgument>) {
  const { groupName, cameras, selected, save } = argument
  const analytics = useDependency(AnalyticsUseCase)
  const all = cameras.map(({ id }) => id)
  const initial = all.filter(id => selected.includes(id))
  const [chosen, setChosen] = useState<readonly string[]>(initial)
  // The group's devices come first, so that the user doesn't have to search for them.
  const membersFirst = cameras.toSorted((a, b) => Number(initial.includes(b.id)) - Number(initial.includes(a.id)))
  const isChanged = chosen.length !== initial.length || initial.some(id => !chosen.includes(id))
  const cancel = () => {
    analytics.track('Profile_My Group_Select Group_Edit_Add Device_Cancel')
    close()
  }
  return (
    <EditorDialog
      title={texts.cameraEditGroupAddTo(groupName)}
      canSave={isChanged}
      onCancel={cancel}
      onSave={() => void save(all.filter(id => chosen.includes(id))).then(isDone => isDone && close())}
    >
      <fieldset className={styles.cameras} aria-label={texts.cameraEditGroupAddTo(groupName)}>
        <CheckboxRow
          label={texts.selectAll}
          isStrong
          isOn={all.length > 0 && chosen.length === all.length}
          isPartlySelected={chosen.length > 0 && chosen.length < all.length}
          onChange={() => setChosen(chosen.length === 0 ? all : [])}
        />
        {membersFirst.map(({ id, name }) => (
          <CheckboxRow
            key={id}
            label={name}
            isOn={chosen.includes(id)}
            onChange={isOn => setChosen(isOn ? [...chosen, id] : chosen.filter(other => other !== id))}
          />
        ))}
      </fieldset>
    </EditorDialog>
  )
}
