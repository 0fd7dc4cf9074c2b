import { CircleUserRound } from 'lucide-react'
import { LocalCamerasUseCase } from '../../domain/devices/local_cameras_use_case'
import { useInstance } from '../../kernel/page_context'
import { Router } from '../../kernel/router'
import { useValue } from '../../kernel/state'
import { defineTexts } from '../../kernel/texts'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { isLiveViewTimeLow } from '../../models/camera/camera_subscription'
import type { HomeTab } from '../../widgets/frames/home_tab'
import { accountRoute } from './account_routes'

/** Whether the live view of one of the user's own cameras is about to end, or has. */
const isLiveViewLow = (cameras: readonly AppCameraModel[] | undefined): boolean =>
  (cameras ?? []).some(({ isForeign, subscription }) => !isForeign && isLiveViewTimeLow(subscription))

const texts = defineTexts({ account: 'Account', liveViewLow: 'little live view left' })

export const homeTab: HomeTab = {
  place: 'account',
  path: accountRoute.path,
  mark: 'profile_tab',
  label: texts.account,
  icon: CircleUserRound,
  event: 'Profile',
  open: get => get(Router).navigate(accountRoute),
  useDot: isOpen => {
    const isLow = useValue(useInstance(LocalCamerasUseCase).cameras.records, isLiveViewLow)
    return isLow && !isOpen ? texts.liveViewLow : undefined
  },
}
