import { defineRoute } from '../../kernel/route'
import type { DeerDetailedProfile } from '../../models/deer/deer_profile'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'

/** The page from which the user opened the deer profiles, as named in analytics events. */
export type DeerProfilePreviousScreen = 'Profile' | 'Home Screen' | 'VovaRiri'

export const deerProfilesRoute = defineRoute<DeerProfilePreviousScreen>(
  '/deer_profiles',
  () => import('./deer_profiles_page'),
)

export const deerProfileRoute = defineRoute<{ readonly id: number; readonly name: string }>(
  '/deer_profile',
  () => import('./deer_profile_page'),
)

/** Edits the given profile, or creates a new one if none is given. The result is the ID of the saved profile. */
export const editDeerProfileRoute = defineRoute<{ readonly profile?: DeerDetailedProfile }, number>(
  '/add_deer_profile',
  () => import('./edit_deer_profile_page'),
)

export interface DeerProfileCropArgs {
  readonly item: GalleryItemModel
  readonly onCropped: (picture: Blob) => void
}

/** Lets the user crop a deer's face from a photo. */
export const deerProfileCropRoute = defineRoute<DeerProfileCropArgs>(
  '/deer_profile_crop',
  () => import('./deer_profile_crop_page'),
)
