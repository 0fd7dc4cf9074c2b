import { GalleryBloc } from '../../domain/gallery/gallery_bloc'
import type { DependencyScope } from '../../kernel/scope'
import { registerPageDependencies as bindDetails } from './media_details_page'
import type { MediaFromLinkPageArgs } from './media_details_routes'

export { default } from './media_details_page'

/**
 * Sets up the page for a photo or video that was opened by a link. It's the same page as in a gallery, but its list
 * contains only this item.
 */
export function registerPageDependencies(scope: DependencyScope, argument: MediaFromLinkPageArgs): void {
  scope.bind(GalleryBloc, GalleryBloc.ofItem(argument.item))
  bindDetails(scope, argument)
}
