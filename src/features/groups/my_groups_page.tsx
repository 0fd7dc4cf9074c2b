import { ListTree, Trash2 } from 'lucide-react'
import { type RefObject, useRef, useState } from 'react'
import { useStoredServerData } from '../../cloud/use_server_data'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { CamerasBloc } from '../../domain/devices/cameras_bloc'
import { CamerasGroupUseCase } from '../../domain/devices/cameras_group_use_case'
import { DeviceSortOrderBloc } from '../../domain/devices/device_sort_order_bloc'
import { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import { Feedback } from '../../kernel/feedback'
import { useDependency, usePageLeaveGuard, useRouter } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import type { DependencyScope } from '../../kernel/scope'
import { useObservableValue } from '../../kernel/state'
import type { CameraGroupModel } from '../../models/camera/camera_group_model'
import { ConfirmationDialog } from '../../widgets/frames/confirmation_dialog'
import { ModeBanner } from '../../widgets/frames/demo_mode_banner'
import { PageFrame } from '../../widgets/frames/page_frame'
import { UnsavedChangesDialog } from '../../widgets/frames/unsaved_changes_dialog'
import { SortableRows } from '../../widgets/sorting/sortable_rows'
import { LoadableRowsView } from '../../widgets/states/loadable_rows_view'
import { EditCameraCellWidget } from './edit_camera_cell_widget'
import { getCameraGroupNameError } from './group_name_error'
import { editCameraGroupRoute } from './groups_routes'
import { groupsTexts as texts } from './groups_texts'
import { MyGroupsBloc } from './my_groups_bloc'
import { NewGroupField } from './new_group_field'

export const registerPageDependencies = (scope: DependencyScope) => scope.bind(MyGroupsBloc, MyGroupsBloc.make)

/** The user's groups, which can be sorted, created, deleted and opened here. */
export default function MyGroupsPage({ close }: PageProps<void, boolean>) {
  const bloc = useDependency(MyGroupsBloc)
  const analytics = useDependency(AnalyticsUseCase)
  const { request } = useDependency(CamerasGroupUseCase)
  const groups = useStoredServerData(request, useDependency(LocalCamerasUseCase).groups.records)
  const scroller = useRef<HTMLDivElement>(null)
  const feedback = useDependency(Feedback)
  const [newName, setNewName] = useState('')
  const [isAdding, setIsAdding] = useState(false)

  /** Resolves to false if the user wants to stay on the page, or has to because the new group can't be saved. */
  const saveOrDiscardNewGroup = async (): Promise<boolean> => {
    const name = newName.trim()
    // A group that is being added doesn't need the page: a message reports the result.
    if (name === '' || isAdding) return true
    const choice = await feedback.dialog(UnsavedChangesDialog, undefined, { closesOnOutsideTap: false })
    if (choice !== 'save') return choice === 'leave'
    const problem = getCameraGroupNameError(name, groups.data ?? [])
    if (problem) {
      const { hasAlreadyExist } = texts.cameraEditGroupErrorMessage
      feedback.showMessage(problem === 'short' ? texts.groupNameMinCharacters : hasAlreadyExist, { type: 'error' })
      return false
    }
    const messages = { done: texts.added(name), failed: texts.cameraEditGroupErrorMessage.canNotAdd }
    // Clears the field even if the user has stopped waiting, unless it contains another name by then.
    const adding = bloc.createGroup(name).then(() => setNewName(current => (current.trim() === name ? '' : current)))
    return feedback.change(adding, messages, { showsSuccess: true })
  }
  usePageLeaveGuard(async () => {
    if (!(await saveOrDiscardNewGroup())) return false
    analytics.track('Profile_My Group_Back')
    close(bloc.hasChanges)
    return false
  })

  return (
    <PageFrame title={texts.cameraMyGroups} banner={<ModeBanner />} scroller={scroller}>
      <LoadableRowsView
        value={groups}
        failed={texts.cameraGroupUnableToLoadCameraGroupsTitle}
        image={ListTree}
        onRetry={() => void request.reload()}
        empty={{ title: texts.cameraGroupNoGroupsMessage.title, message: texts.cameraGroupNoGroupsMessage.subtitle }}
        head={all => (
          <NewGroupField groups={all} name={newName} onName={setNewName} isAdding={isAdding} onAdding={setIsAdding} />
        )}
      >
        {all => <Groups all={all} scroller={scroller} />}
      </LoadableRowsView>
    </PageFrame>
  )
}

interface GroupsProps {
  readonly all: readonly CameraGroupModel[]
  readonly scroller: RefObject<HTMLDivElement | null>
}

function Groups({ all, scroller }: GroupsProps) {
  const bloc = useDependency(MyGroupsBloc)
  const order = useDependency(DeviceSortOrderBloc)
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  const router = useRouter()
  const devices = useObservableValue(useDependency(CamerasBloc).container).data?.cameras
  const countOf = (group: CameraGroupModel) =>
    devices ? devices.filter(({ id }) => group.devices.includes(id)).length : group.devices.length

  const move = (from: number, to: number) => {
    analytics.track('Profile_My Group_Select Group_Rearrange', { 'Group Name': all[from]?.name ?? '' })
    void order.reorderGroups(from, to)
  }
  const edit = (group: CameraGroupModel) => {
    analytics.track('Profile_My Group_Edit', { 'Group Name': group.name })
    void router.push(editCameraGroupRoute, { group })
  }
  const remove = async (group: CameraGroupModel) => {
    const event = 'Profile_My Group_Select Group_Delete'
    analytics.track(event)
    const { title, subtitle } = texts.cameraGroupDelete
    const question = { title, message: subtitle(group.name), action: texts.actionDelete, tone: 'danger' } as const
    const isSure = await feedback.dialog(ConfirmationDialog, question)
    if (!isSure) return analytics.track(`${event}_Cancel`)
    analytics.track(`${event}_Confirm`, { 'Group Name': group.name })
    const messages = {
      done: texts.deleted(group.name),
      failed: texts.cameraEditGroupErrorMessage.canNotDelete(group.name),
    }
    await feedback.change(bloc.deleteGroup(group), messages)
  }
  return (
    <SortableRows
      scroller={scroller}
      items={all}
      keyOf={({ id }) => String(id)}
      nameOf={({ name }) => name}
      onMove={move}
    >
      {group => (
        <EditCameraCellWidget
          title={group.name}
          second={texts.devices(countOf(group))}
          onEdit={{ label: texts.actionEdit(group.name), onTap: () => edit(group) }}
          onDelete={{ label: texts.deleteNamed(group.name), icon: Trash2, onTap: () => void remove(group) }}
        />
      )}
    </SortableRows>
  )
}
