import { route } from '../../kernel/route'

/** Where in the gallery's list to begin: the place that was tapped, or the photo itself when the caller knows it. */
export interface MediaDetailsArgs {
  readonly position: number
  readonly guid?: string
}

/** Opened from a gallery, whose list it shows and whose place it moves. */
export const mediaDetailsRoute = route<MediaDetailsArgs>('./media_details', () => import('./media_details_page'), {
  enter: 'fade',
})
