/*
 * Lets the user rename a camera group, add, remove and sort its devices. The group is looked up in
 * the observed device list on each render, so changes by the use case show up without local
 * copies. Only the typed name is kept as a draft, and it is sent when the page is left. Changes to
 * devices go to the use case at once, with messages for success and failure. If the group
 * disappears from the loaded list, the page says so and closes.
 */
import { CameraOff, X } from 'lucide-react'
import { type RefObject, useEffect, useRef, useState } from 'react'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { CamerasBloc } from '../../domain/devices/cameras_bloc'
import { CamerasGroupUseCase } from '../../domain/devices/cameras_group_use_case'
import { DeviceSortOrderBloc } from '../../domain/devices/device_sort_order_bloc'
import { devicesTexts } from '../../domain/devices/devices_texts'
import { useDeviceList } from '../../domain/devices/use_device'
import { Feedback } from '../../kernel/feedback'
import { useDependency, usePageLeaveGuard } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { CameraGroupModel } from '../../models/camera/camera_group_model'
import { TextField } from '../../widgets/fields/text_field'
import { ConfirmationDialog } from '../../widgets/frames/confirmation_dialog'
import { ModeBanner } from '../../widgets/frames/demo_mode_banner'
import { PageFrame } from '../../widgets/frames/page_frame'
import { SortableRows } from '../../widgets/sorting/sortable_rows'
import { LoadableView } from '../../widgets/states/loadable_view'
import { PlaceholderWidget } from '../../widgets/states/placeholders_and_shimmering_skeletons'
import { RowsSkeleton } from '../../widgets/states/rows_skeleton'
import { Button } from '../../widgets/touch/button'
import { EditCameraCellWidget } from './edit_camera_cell_widget'
import styles from './edit_group_page.module.css'
import { getCameraGroupNameError, maxGroupNameLength } from './group_name_error'
import { groupsTexts as texts } from './groups_texts'
import { SelectGroupDevicesDialog } from './select_group_devices_dialog'
import { UnsavedGroupNames } from './unsaved_group_names'

/**
 * The common start of the event names for devices. The steps below append their own part.
 */
const event = 'Profile_My Group_Select Group_Edit'
const errors = texts.cameraEditGroupErrorMessage

/** Edits a group's name, devices and their order. The name is saved when the user leaves the page. */
export default function EditGroupPage({ argument, close }: PageProps<{ readonly group: CameraGroupModel }>) {
  const useCase = useDependency(CamerasGroupUseCase)
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  const { request } = useDependency(CamerasBloc)
  const container = useDeviceList()
  const groups = container.data?.allGroups ?? []
  const listed = groups.find(({ id }) => id === argument.group.id)
  // Until the list has loaded, and after the group was deleted, the group from the route stands
  // in, so the page can render.
  const group = listed ?? argument.group
  const { unsaved } = useDependency(UnsavedGroupNames)
  // The name that the user has typed. While it's undefined, the field shows the saved name.
  const [draft, setDraft] = useState(unsaved.get(group.id))
  // An emptied field is an empty string and not undefined, so it stays empty while typing instead
  // of jumping back to the saved name.
  const name = draft ?? group.name
  const scroller = useRef<HTMLDivElement>(null)
  const nameError = getCameraGroupNameError(name, groups, group)
  // Requires a loaded list. While it's loading or has failed, a group that isn't found doesn't
  // count as deleted.
  const isDeleted = container.status === 'ready' && !listed
  useEffect(() => {
    if (!isDeleted) return
    // Uses the name from the route, as the list no longer contains the group.
    feedback.showMessage(devicesTexts.groupDeleted(argument.group.name))
    close()
  }, [isDeleted, feedback, argument, close])

  // Spaces at the ends don't count: "Farm " for a group called "Farm" isn't a new name.
  const newName = name.trim()
  const isRenamed = !nameError && newName !== group.name
  // A name with an error or without a change isn't sent, but the page closes all the same. The
  // guard calls `close` itself after waiting for the change, so it returns false.
  usePageLeaveGuard(async () => {
    analytics.track('Profile_My Group_Edit_Back')
    const messages = { done: texts.renamed(newName), failed: errors.canNotUpdate(group.name) }
    // Drops the entry of an earlier attempt first. If the user has gone back to the saved name,
    // nothing is left to fill the field next time.
    unsaved.delete(group.id)
    if (isRenamed) {
      const renaming = useCase.renameGroup(group.id, newName)
      // Kept until the server has accepted the name. If renaming fails, the entry remains, and the
      // field starts with it when the page is opened again. The empty handler avoids an unhandled
      // rejection on this branch; the failure is reported through `feedback.change`.
      unsaved.set(group.id, newName)
      // The user may stop waiting, so the new name can be saved after the page has closed.
      renaming.then(
        () => unsaved.delete(group.id),
        () => {},
      )
      await feedback.change(renaming, messages)
    }
    close()
    return false
  })

  // Opens the dialog for choosing devices and hands it `save`, so the dialog decides when the
  // change is sent.
  const choose = async (cameras: readonly AppCameraModel[]) => {
    analytics.track(`${event}_Add Device`)
    const save = (chosen: readonly string[]) => {
      // Names follow the order of `cameras`, not the order in which they were chosen.
      const names = cameras.filter(({ id }) => chosen.includes(id)).map(camera => camera.name)
      analytics.track(`${event}_Add Device_Save`, { 'Device Model Name': names.join(', ') })
      // The use case gets the ids on offer besides the chosen ones, so it can tell a device that
      // was left unselected from one that wasn't in the dialog.
      const offered = cameras.map(({ id }) => id)
      const messages = { done: texts.chosen(group.name), failed: errors.canNotAddCamerasToGroup(group.name) }
      // The promise is returned so that the dialog can follow the outcome.
      return feedback.change(useCase.updateCameras(group.id, chosen, offered), messages)
    }
    const candidates = { groupName: group.name, cameras, selected: group.devices, save }
    await feedback.dialog(SelectGroupDevicesDialog, candidates, { closesOnOutsideTap: false })
  }
  const remove = async (camera: AppCameraModel) => {
    const properties = { 'Device Model Name': camera.name }
    analytics.track(`${event}_Delete Device`, properties)
    const { title, subtitle } = texts.cameraEditGroupDelete
    // `as const` keeps `tone` as the literal `danger` instead of widening it to a string.
    const question = { title, message: subtitle(camera.name), action: texts.actionRemove, tone: 'danger' } as const
    const isSure = await feedback.dialog(ConfirmationDialog, question)
    // Ends here if the user declines: the cancellation is tracked and the group isn't touched.
    if (!isSure) return analytics.track(`${event}_Delete Device_Cancel`)
    analytics.track(`${event}_Delete Device_Confirm`, properties)
    const messages = { done: texts.removed(camera.name), failed: errors.canNotDeleteCameraFromGroup(camera.name) }
    await feedback.change(useCase.removeDevicesFromGroup(group.id, [camera.id]), messages)
  }

  // Empty until there is data, which also hides the button for adding devices, as there would be
  // nothing to choose from.
  const { cameras = [] } = container.data ?? {}
  // When the name field loses focus, a draft that is invalid or equals the saved name is dropped,
  // and the field shows the saved name again. A valid new name stays as the draft until the page
  // is left.
  return (
    <PageFrame
      title={texts.cameraGroupEditGroupTitle}
      banner={<ModeBanner />}
      scroller={scroller}
      bottom={
        cameras.length > 0 && (
          <Button look="filled" onClick={() => void choose(cameras)}>
            {texts.actionAddCamera}
          </Button>
        )
      }
    >
      <LoadableView
        value={container}
        skeleton={<RowsSkeleton />}
        failed={texts.editCameraGroupUnableToLoadCamerasTitle}
        failedIcon={CameraOff}
        onRetry={() => void request.reload()}
      >
        {data => (
          <>
            <div className={styles.name}>
              <TextField
                label={texts.groupNameTitle}
                value={name}
                maxLength={maxGroupNameLength}
                autoComplete="off"
                enterKeyHint="done"
                error={nameError && (nameError === 'short' ? texts.groupNameMinCharacters : errors.hasAlreadyExist)}
                onValue={setDraft}
                onBlur={() => (nameError || newName === group.name) && setDraft(undefined)}
              />
            </div>
            <Members
              group={group}
              cameras={data.cameras}
              scroller={scroller}
              onRemove={camera => void remove(camera)}
            />
          </>
        )}
      </LoadableView>
    </PageFrame>
  )
}

interface MembersProps {
  readonly group: CameraGroupModel
  readonly cameras: readonly AppCameraModel[]
  readonly scroller: RefObject<HTMLDivElement | null>
  readonly onRemove: (camera: AppCameraModel) => void
}

function Members({ group, cameras, scroller, onRemove }: MembersProps) {
  const order = useDependency(DeviceSortOrderBloc)
  // Follows the order of the group's ids, not that of `cameras`. An id without a camera is
  // skipped: with the ids 3, 1, 2 and cameras 1 and 2, the rows are 1 and 2.
  const members = group.devices.flatMap(id => cameras.find(camera => camera.id === id) ?? [])
  if (members.length === 0) return <PlaceholderWidget image={CameraOff} title={texts.editCameraEmptyGroup} />
  // Moving a row only tells the bloc. The rows are built from `group.devices`, so the new order
  // shows once the group itself has changed.
  return (
    <SortableRows
      scroller={scroller}
      items={members}
      keyOf={({ id }) => id}
      nameOf={({ name }) => name}
      onMove={(from, to) => void order.reorderItemsInGroup(from, to, group)}
    >
      {camera => (
        <EditCameraCellWidget
          title={camera.name}
          onDelete={{ label: texts.removeNamed(camera.name), icon: X, onTap: () => onRemove(camera) }}
        />
      )}
    </SortableRows>
  )
}
