import { useEffect, useState } from 'react'
import { CloudProvider } from '../../cloud/cloud_provider'
import { useStoredServerData } from '../../cloud/use_server_data'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { CameraSharingUseCase } from '../../domain/devices/camera_sharing_use_case'
import { CamerasGroupUseCase } from '../../domain/devices/cameras_group_use_case'
import { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import { commonTexts } from '../../kernel/common_texts'
import { AppFailure } from '../../kernel/failure'
import { Feedback } from '../../kernel/feedback'
import { useDependency, useRouter } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import { useCheckIfVisible } from '../../kernel/use_check_if_visible'
import { hasPermission } from '../../models/camera/device_access_rights'
import text from '../../theme/text.module.css'
import { TextField } from '../../widgets/fields/text_field'
import { ConfirmationDialog } from '../../widgets/frames/confirmation_dialog'
import { ActionRow } from '../../widgets/setting_rows/action_row'
import { LinkRow } from '../../widgets/setting_rows/link_row'
import { RowGroup } from '../../widgets/setting_rows/row_group'
import { SwitchRow } from '../../widgets/setting_rows/switch_row'
import { ErrorBar } from '../../widgets/states/loadable_view'
import { Button } from '../../widgets/touch/button'
import { cameraGroupsRoute } from '../groups/groups_routes'
import { shareDevicesRoute } from '../sharing/sharing_routes'
import styles from './fields.module.css'
import { accessAnalyticsProperties } from './groups_and_sharing_analytics'
import { ReadOnlySettingRow } from './setting_rows'
import { SettingsBloc } from './settings_bloc'
import { settingsTexts as texts } from './settings_texts'
import { useDeviceSettingsContext } from './use_setting'

/** The tab for the device's groups and for sharing it. */
export function GroupsAndSharingTab() {
  const { camera } = useDeviceSettingsContext()
  return (
    <>
      <ReadOnlySettingRow name={texts.name} value={camera.name} />
      {hasPermission(camera, 'grouping') && <GroupsSection />}
      {hasPermission(camera, 'viewSharedDevices') && <SharedSection />}
    </>
  )
}

/** Returns a function that sends the analytics event for opening this tab, or one of the pages that it links to. */
export function useSharingTabAnalyticsTracker() {
  const analytics = useDependency(AnalyticsUseCase)
  const { groups } = useDependency(LocalCamerasUseCase)
  const { camera } = useDeviceSettingsContext()
  return (action?: 'Groups' | 'Shared Access') =>
    analytics.track('Device Settings_more', accessAnalyticsProperties(camera, groups.records.value ?? [], action))
}

function GroupsSection() {
  const useCase = useDependency(CamerasGroupUseCase)
  const devices = useDependency(LocalCamerasUseCase)
  const router = useRouter()
  const track = useSharingTabAnalyticsTracker()
  const { status, data: groups } = useStoredServerData(useCase.request, devices.groups.records)
  const { camera, canChange } = useDeviceSettingsContext()

  const put = (id: number, isIn: boolean) =>
    isIn ? useCase.addDevicesToGroup(id, [camera.id]) : useCase.removeDevicesFromGroup(id, [camera.id])
  const edit = () => {
    void router.push(cameraGroupsRoute)
    track('Groups')
  }
  return (
    <RowGroup title={texts.groups.groups}>
      {status === 'failed' && !groups && (
        <ErrorBar message={texts.groupsFailed} onRetry={() => void useCase.request.reload()} />
      )}
      {groups?.map(({ id, name, devices }) => (
        <SwitchRow
          key={id}
          name={name}
          isOn={devices.includes(camera.id)}
          isEnabled={canChange}
          onChange={isIn => put(id, isIn)}
          explainLate={() => texts.groupsNotSaved(camera.name)}
        />
      ))}
      <NewGroup />
      <LinkRow name={texts.editGroups} onOpen={edit} />
    </RowGroup>
  )
}

const minNameLength = 4
const maxNameLength = 24

/** Adds the device to the group with the given name. Creates the group if it doesn't exist. */
function NewGroup() {
  const useCase = useDependency(CamerasGroupUseCase)
  const feedback = useDependency(Feedback)
  const isVisible = useCheckIfVisible()
  const { camera, canChange } = useDeviceSettingsContext()
  const { newGroupName, unsavedFields } = useDependency(SettingsBloc)
  const name = useObservableValue(newGroupName)
  const [error, setError] = useState<string>()
  const [isAdding, setIsAdding] = useState(false)
  const trimmedName = name.trim()
  const isUnsaved = trimmedName !== '' && !isAdding
  useEffect(() => {
    if (isUnsaved) unsavedFields.add(newGroupName)
    else unsavedFields.delete(newGroupName)
  }, [isUnsaved, unsavedFields, newGroupName])

  const add = async () => {
    setIsAdding(true)
    try {
      await useCase.addToGroupNamed(trimmedName, camera.id)
      newGroupName.next('')
    } catch (error) {
      // Keep the typed name, so that the user can try again.
      setError(texts.notSaved)
      if (AppFailure.from(error).kind !== 'cancelled' && !isVisible())
        feedback.showMessage(texts.groupsNotSaved(camera.name), { type: 'error', force: true })
    }
    setIsAdding(false)
  }
  const type = (typed: string) => {
    setError(undefined)
    newGroupName.next(typed)
  }
  const canAdd = canChange && trimmedName.length >= minNameLength
  return (
    <form
      className={styles.field}
      onSubmit={event => {
        event.preventDefault()
        if (canAdd && !isAdding) void add()
      }}
    >
      <TextField
        label={texts.newGroup}
        value={name}
        onValue={type}
        error={error}
        maxLength={maxNameLength}
        readOnly={isAdding}
        disabled={!canChange}
        autoComplete="off"
        enterKeyHint="done"
        end={
          <Button type="submit" disabled={!canAdd} isWorking={isAdding}>
            {texts.actionAdd}
          </Button>
        }
      />
    </form>
  )
}

function SharedSection() {
  const useCase = useDependency(CameraSharingUseCase)
  const feedback = useDependency(Feedback)
  const router = useRouter()
  const cloud = useDependency(CloudProvider)
  const track = useSharingTabAnalyticsTracker()
  const { camera, canChange } = useDeviceSettingsContext()
  const share = () => {
    if (cloud.isDemoMode) return feedback.showMessage(commonTexts.notSupportedInDemoModeError)
    void router.push(shareDevicesRoute, { cameras: [camera], source: 'camera' })
    track('Shared Access')
  }
  const remove = async (email: string) => {
    const isSure = await feedback.dialog(ConfirmationDialog, {
      title: texts.unshareQuestion,
      message: texts.unshareMessage(email, camera.name),
      action: texts.actionRemove,
      tone: 'danger',
    })
    if (isSure) await useCase.unshareDevices([email], [camera.id])
  }
  return (
    <RowGroup title={texts.groups.shared}>
      {camera.sharedWith.length === 0 && (
        <p className={`${styles.nobody} ${text.bodyMedium}`}>{texts.sharedWithNobody}</p>
      )}
      {camera.sharedWith.map(email => (
        <ActionRow
          key={email}
          name={email}
          action={texts.actionRemove}
          isPending={!canChange}
          onTap={() => remove(email)}
          explainLate={() => texts.unshareFailed(email, camera.name)}
        />
      ))}
      {canChange && <LinkRow name={texts.shareMore} onOpen={share} testId="settings_share_more" />}
    </RowGroup>
  )
}
