import { CircleUserRound, Images, LayoutGrid } from 'lucide-react'
import { accountRoute } from '../../features/account/account_routes'
import { camerasRoute } from '../../features/cameras/cameras_routes'
import { galleryRoute } from '../../features/gallery/gallery_routes'
import type { Router } from '../../kernel/router'
import { defineTexts } from '../../kernel/texts'
import type { IconShape } from '../../widgets/icons/icon'

export const homeTexts = defineTexts({
  cameras: 'Cameras',
  gallery: 'Gallery',
  account: 'Account',
  newPhotos: 'new photos',
})

export interface HomeTab {
  readonly path: string
  readonly mark: string
  readonly label: string
  readonly icon: IconShape
  /** What the choice of the tab is called in reports. */
  readonly event?: string
  readonly open: (router: Router) => void
}

/** From left to right. */
export const homeTabs: readonly HomeTab[] = [
  {
    path: camerasRoute.path,
    mark: 'home_tab',
    label: homeTexts.cameras,
    icon: LayoutGrid,
    open: router => router.navigate(camerasRoute),
  },
  {
    path: galleryRoute.path,
    mark: 'gallery_tab',
    label: homeTexts.gallery,
    icon: Images,
    event: 'Gallery',
    open: router => router.navigate(galleryRoute),
  },
  {
    path: accountRoute.path,
    mark: 'profile_tab',
    label: homeTexts.account,
    icon: CircleUserRound,
    event: 'Profile',
    open: router => router.navigate(accountRoute),
  },
]
