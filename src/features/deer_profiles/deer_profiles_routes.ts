import { route } from '../../kernel/route'
import type { DeerDetailedProfile } from '../../models/deer/deer_profile'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'

/** Where the user comes from, as reports call it. */
export type DeerProfilePreviousScreen = 'Profile' | 'Home Screen' | 'VovaRiri'

/** The deer that the user follows. */
export const deerProfilesRoute = route<DeerProfilePreviousScreen>(
  '/deer_profiles',
  () => import('./deer_profiles_page'),
)

export const deerProfileRoute = route<{ readonly id: number; readonly name: string }>(
  '/deer_profile',
  () => import('./deer_profile_page'),
)

/** Without a profile it makes a new one. Gives the profile's number once it is saved. */
export const editDeerProfileRoute = route<{ readonly profile?: DeerDetailedProfile }, number>(
  '/add_deer_profile',
  () => import('./edit_deer_profile_page'),
)

export interface CropArgument {
  readonly item: GalleryItemModel
  readonly onCut: (picture: Blob) => void
}

/** Cuts a deer's face out of a photo. */
export const deerProfileCropRoute = route<CropArgument>('/deer_profile_crop', () => import('./deer_profile_crop_page'))
