import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { AppLogger } from '../../diagnostics/app_logger'
import { Gatekeeper } from '../../diagnostics/feature_flags/gatekeeper'
import { CamerasBloc } from '../../domain/devices/cameras_bloc'
import { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import { closeOpenPages, defineDeepLinkHandler, isLinkThatOpensApp } from '../../domain/home/deep_link_handler'
import { AppFailure } from '../../kernel/failure'
import { Feedback } from '../../kernel/feedback'
import { Router } from '../../kernel/router'
import type { DependencyGetter } from '../../kernel/scope'
import { deviceTypeOf } from '../../models/camera/device_kind'
import { hasRunningPlan } from '../../models/camera/running_plan'
import { ConfirmationDialog, NoticeDialog } from '../../widgets/frames/confirmation_dialog'
import { mapRoute } from './map_routes'
import { MapObjectsUseCase } from './objects/data/map_objects_use_case'
import { MapObjectEditorBloc, type ReceivedSharedMapObject } from './objects/map_object_editor_bloc'
import { mapObjectTexts } from './objects/objects_texts'
import { receivedMapObjectTexts as texts } from './objects/received_map_object_texts'
import { showPlanOrCameraNeededDialog } from './objects/show_plan_or_camera_needed_dialog'

interface SharedLink {
  readonly markerId: string
  readonly ownerId: number
}

export const deepLinkHandlers = [
  defineDeepLinkHandler<SharedLink>({
    find(url) {
      const markerId = url.searchParams.get('markerId')
      const ownerId = Number(url.searchParams.get('userId'))
      const isMarkerLink = isLinkThatOpensApp(url) && url.pathname.endsWith('/markers')
      return isMarkerLink && markerId && ownerId > 0 ? { markerId, ownerId } : undefined
    },
    async open(get, link) {
      const [feedback, analytics] = [get(Feedback), get(AnalyticsUseCase)]
      const isTool = link.markerId.split('_')[0] === 'MapTools'
      if (!get(Gatekeeper).isOn(isTool ? 'mapTools' : 'mapMarkers')) {
        feedback.showMessage(isTool ? texts.toolsDisabled : texts.markerDisabled, { type: 'error', staticText: true })
        return
      }
      try {
        const shared = await feedback.whileLoading(load(get, link, isTool))
        if (shared) await show(get, shared)
        else
          void showPlanOrCameraNeededDialog(get(LocalCamerasUseCase).cameras.records.value ?? [], {
            feedback,
            analytics,
          })
      } catch (error) {
        AppLogger.d(`${isTool ? 'Map tool' : 'Marker'} fetch failed: ${error}`)
        if (AppFailure.from(error).code === 'NotAllowedForUserSubscription') {
          // Not awaited, so that the next link doesn't wait until the dialog is closed.
          void get(Feedback).dialog(NoticeDialog, mapObjectTexts.noPlan)
        } else feedback.showFailure(error, texts.linkFailed)
      }
    },
  }),
]

/**
 * Loads a shared map object. Resolves to undefined if the user lacks the camera or plan that it requires, and rejects if
 * that's unknown because the cameras can't be loaded.
 */
async function load(
  get: DependencyGetter,
  { markerId, ownerId }: SharedLink,
  isTool: boolean,
): Promise<ReceivedSharedMapObject | undefined> {
  // Reloads the cameras, since the user may have just bought the required plan.
  const list = await get(CamerasBloc).request.refresh()
  const cameras = get(LocalCamerasUseCase).cameras.records.value ?? []
  const trailCameras = cameras.filter(({ model }) => deviceTypeOf(model) === 'camera')
  // To open a shared object, the user needs a trail camera, and for lines and areas also a plan. Plans are loaded
  // after the cameras. Until a camera's plan is known, load the line or area anyway: the server decides whether the
  // user may see it.
  if (!trailCameras.some(camera => hasRunningPlan(camera) || !isTool)) {
    if (list.status === 'failed') throw list.error
    return undefined
  }
  const objects = get(MapObjectsUseCase)
  // Also load the user's own objects, since the shared one may already be among them.
  const ownObjects = objects.waitForLists()
  const shared = isTool
    ? { ownerId, tool: await objects.tools.load(markerId, ownerId) }
    : { ownerId, marker: await objects.markers.load(markerId, ownerId) }
  await ownObjects
  return shared
}

async function show(get: DependencyGetter, shared: ReceivedSharedMapObject): Promise<void> {
  const editor = get(MapObjectEditorBloc)
  if (!(await closeOpenPages(get))) return
  await editor.restored
  // Asks the user before unsaved work is replaced. Doesn't ask while a path is being recorded, since the recording
  // continues in the background.
  const { value } = editor.state
  if (editor.isBusy && value.kind !== 'walking') {
    const { discardTitle: title, discardText, discardUnclear, discard: action } = mapObjectTexts
    const message = 'form' in value && value.form.mayBeSaved ? discardUnclear : discardText
    if (!(await get(Feedback).dialog(ConfirmationDialog, { title, message, action, tone: 'danger' }))) return
  }
  const router = get(Router)
  if (router.currentRoutePath !== mapRoute.path) router.navigate(mapRoute)
  editor.openShared(shared)
}
