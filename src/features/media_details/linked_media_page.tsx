import { GalleryBloc } from '../../domain/gallery/gallery_bloc'
import type { Scope } from '../../kernel/scope'
import { binds as bindDetails } from './media_details_page'
import type { LinkedMediaArgs } from './media_details_routes'

export { default } from './media_details_page'

/** Reuses the page for photos and videos in a gallery, but with a list that contains only the linked item. */
export function binds(scope: Scope, argument: LinkedMediaArgs): void {
  scope.bind(GalleryBloc, GalleryBloc.ofItem(argument.item))
  bindDetails(scope, argument)
}
