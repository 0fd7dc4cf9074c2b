import { useEffect } from 'react'
import type { PageProps } from '../../kernel/route'
import { LaunchScreen } from '../../platform/launch_screen'
import type { GalleryArgument } from './gallery_routes'
import { galleryTexts } from './gallery_texts'
import { GalleryView } from './gallery_view'

/** The gallery's tab. Its list outlives it, so that it comes back as it was left. */
export default function GalleryPage({ argument }: PageProps<GalleryArgument | undefined>) {
  useEffect(() => LaunchScreen.release(), [])
  return <GalleryView title={galleryTexts.gallery} hasBack={false} camera={argument?.camera} />
}
