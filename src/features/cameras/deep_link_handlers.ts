import { findCameraFromDeepLink } from '../../domain/devices/camera_from_deep_link'
import { closeOpenPages, defineDeepLinkHandler, isLinkThatOpensApp } from '../../domain/home/deep_link_handler'
import { createPushNotificationLinkParser } from '../../domain/home/parse_push_link'
import { Feedback } from '../../kernel/feedback'
import { Router } from '../../kernel/router'
import { hasPermission } from '../../models/camera/device_access_rights'
import { supportsLiveView } from '../../models/camera/device_kind'
import { hasRunningPlan } from '../../models/camera/running_plan'
import { ConfirmationDialog } from '../../widgets/frames/confirmation_dialog'
import { type LiveViewPageArgs, liveViewRoute } from '../live_view/live_view_routes'
import { openDevicePlanPage } from '../plans/plans_api'
import { LiveViewFlow } from './actions/live_view_flow'
import { liveViewFlowTexts as texts } from './actions/live_view_flow_texts'
import { camerasRoute } from './cameras_routes'

export const deepLinkHandlers = [
  defineDeepLinkHandler({
    find: url =>
      isLinkThatOpensApp(url) && (url.pathname.endsWith('/home') || url.search === '') ? 'home' : undefined,
    async open(get) {
      if (!(await closeOpenPages(get))) return
      const router = get(Router)
      if (router.currentRoutePath !== camerasRoute.path) router.navigate(camerasRoute)
    },
  }),
  defineDeepLinkHandler({
    find: createPushNotificationLinkParser('liveView'),
    async open(get, link, source) {
      const camera = await findCameraFromDeepLink(get, link.deviceId)
      if (!camera) return
      const top = get(Router).pages.value.at(-1)
      const isWatched = top?.path === liveViewRoute.path && (top.argument as LiveViewPageArgs).camera.id === camera.id
      if (isWatched) return
      if (source === 'outside' && hasPermission(camera, 'requestLiveView') && supportsLiveView(camera.model)) {
        if (!hasRunningPlan(camera) && hasPermission(camera, 'changeSubscription'))
          return openDevicePlanPage(get(Router), camera)
        const question = {
          title: texts.watchQuestion(camera.name),
          message: texts.watchCosts,
          action: texts.startLiveView,
        }
        if (!(await get(Feedback).dialog(ConfirmationDialog, question))) return
      }
      // Don't wait for `start`: it resolves only when the live view has ended, and the next link has to be handled
      // before that.
      void get(LiveViewFlow).start(camera)
    },
  }),
]
