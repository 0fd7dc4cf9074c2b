import { Users } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useServerData } from '../../cloud/use_server_data'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { CamerasBloc } from '../../domain/devices/cameras_bloc'
import { SharedDevicesPoller } from '../../domain/devices/shared_devices_poller'
import { useDeviceList } from '../../domain/devices/use_device'
import { Feedback } from '../../kernel/feedback'
import { useDependency, usePageLeaveGuard } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import { createLoadFailedState, useObservableValue } from '../../kernel/state'
import { hasRunningPlan } from '../../models/camera/running_plan'
import { ConfirmationDialog } from '../../widgets/frames/confirmation_dialog'
import { ModeBanner } from '../../widgets/frames/demo_mode_banner'
import { PageFrame } from '../../widgets/frames/page_frame'
import { PageTabs } from '../../widgets/frames/page_tabs'
import { UnsavedChangesDialog } from '../../widgets/frames/unsaved_changes_dialog'
import { useSavingTracker } from '../../widgets/frames/use_saving_tracker'
import { LoadableView } from '../../widgets/states/loadable_view'
import { RowsSkeleton } from '../../widgets/states/rows_skeleton'
import { Button } from '../../widgets/touch/button'
import { OwnCamerasTab } from './own_cameras_tab'
import {
  getAccessRightsToSave,
  getPeopleWithDeviceAccess,
  SharedAccessBloc,
  type UnsavedAccessRights,
} from './shared_access_bloc'
import { SharedWithMeTab } from './shared_with_me_tab'
import { getSharingAnalyticsEventName } from './sharing_events'
import type { SharedAccessPageArgs } from './sharing_routes'
import { sharingTexts as texts } from './sharing_texts'

/** How often the page checks for changes, so that two people on this page see each other's actions. */
const pollIntervalMs = 8000

/** Lists the user's devices with the people they are shared with, and the devices that others share with the user. */
export default function SharedAccessPage({ argument, close }: PageProps<SharedAccessPageArgs>) {
  const { camera, source } = argument
  const bloc = useDependency(SharedAccessBloc)
  const cameras = useDependency(CamerasBloc)
  const sharedDevices = useDependency(SharedDevicesPoller)
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  const container = useDeviceList()
  const sharing = useServerData(bloc.request)
  const failure = sharing.status === 'failed' ? sharing.error : undefined
  const [tab, setTab] = useState<'own' | 'foreign'>(camera?.isForeign ? 'foreign' : 'own')
  const [chosen, setChosen] = useState<UnsavedAccessRights>(new Map())
  const states = useObservableValue(bloc.states)
  const getUnsaved = (rights: UnsavedAccessRights) =>
    getAccessRightsToSave(rights, container.data?.cameras ?? [], states)
  const pending = getUnsaved(chosen)
  useEffect(() => sharedDevices.watch(pollIntervalMs, () => bloc.request.load()), [bloc, sharedDevices])

  const saving = useSavingTracker()
  const unsavedRights = [...pending].map(([id, rights]) => [id, [...rights]])
  const save = async () => {
    const messages = { done: texts.saved, failed: texts.notSaved }
    // Changes that couldn't be saved stay selected, so that the user can try again.
    const change = saving.track(unsavedRights, bloc.saveAccessRights(pending, container.data?.cameras ?? []))
    if (await feedback.change(change, messages, { showsSuccess: true })) close()
  }
  const confirmAndSave = async () => {
    const event = getSharingAnalyticsEventName('save', source)
    analytics.track(event)
    const isSure = await feedback.dialog(ConfirmationDialog, {
      title: texts.saveTitle,
      message: texts.saveMessage,
      action: texts.actionSave,
    })
    if (!isSure) return analytics.track(`${event}_No`)
    const [first = ''] = [...pending.values()].flatMap(rights => [...rights.values()])
    analytics.track(`${event}_Yes`, { 'New Rights': first })
    await save()
  }
  /** Reloads what has failed: the devices, the people who can see them, or both. */
  const reload = () => {
    if (container.status === 'failed') void cameras.request.reload()
    if (failure) void bloc.request.reload()
  }
  const hasChanges = pending.size > 0
  usePageLeaveGuard(async () => {
    if (hasChanges && !saving.isSaving(unsavedRights)) {
      const choice = await feedback.dialog(UnsavedChangesDialog, undefined, { closesOnOutsideTap: false })
      if (choice === 'save') await save()
      if (choice !== 'leave') return false
    }
    analytics.track('Device Card_Share_Back')
    return true
  })
  return (
    <PageFrame
      title={texts.sharedAccessTitle}
      banner={<ModeBanner />}
      content="fills"
      bottom={
        hasChanges &&
        tab === 'own' && (
          <Button look="filled" onClick={() => void confirmAndSave()}>
            {texts.actionSave}
          </Button>
        )
      }
    >
      <LoadableView
        value={failure && container.data ? createLoadFailedState(failure, container) : container}
        skeleton={<RowsSkeleton />}
        failed={failure && container.status !== 'failed' ? texts.statesFailed : texts.camerasLoadError}
        failedIcon={Users}
        onRetry={reload}
      >
        {({ cameras: all }) => (
          <PageTabs
            tabs={[
              {
                key: 'own',
                title: texts.sharedAccessTabs.myCameras,
                content: (
                  <OwnCamerasTab
                    {...argument}
                    // Without a running plan, a device can't be shared with more people. It stays listed while others
                    // still see it and its location, so that the user can end that.
                    cameras={all.filter(
                      each =>
                        !each.isForeign && (hasRunningPlan(each) || getPeopleWithDeviceAccess(each, states).length > 0),
                    )}
                    pending={pending}
                    // Forget changes that the user has taken back. Otherwise, they would return when another phone
                    // changes the same rights.
                    onPending={rights => setChosen(getUnsaved(rights))}
                  />
                ),
              },
              {
                key: 'foreign',
                title: texts.sharedAccessTabs.sharedWithMe,
                content: <SharedWithMeTab cameras={all.filter(each => each.isForeign)} source={source} />,
              },
            ]}
            shown={tab}
            onShow={setTab}
          />
        )}
      </LoadableView>
    </PageFrame>
  )
}
