import { FilterBloc } from '../../domain/gallery/filter_bloc'
import { GalleryBloc } from '../../domain/gallery/gallery_bloc'
import type { PageProps } from '../../kernel/route'
import type { Scope } from '../../kernel/scope'
import { initialFilter } from '../../models/gallery/filter_model'
import type { InnerGalleryArgument } from './gallery_routes'
import { GalleryView } from './gallery_view'

/** What one camera saw. The view of a single item, opened from here, shares its list. */
export default function InnerGalleryPage({ argument }: PageProps<InnerGalleryArgument>) {
  return <GalleryView title={argument.camera.name} isName hasBack />
}

export function binds(scope: Scope, { camera }: InnerGalleryArgument): void {
  const ofCamera = { ...initialFilter, cameras: [camera] }
  scope.bind(
    FilterBloc,
    FilterBloc.of(() => ofCamera),
  )
  scope.bind(GalleryBloc, get => GalleryBloc.of(ofCamera)(get).follow(get(FilterBloc)))
}
