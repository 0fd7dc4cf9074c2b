import type { CloudProvider } from '../../cloud/cloud_provider'
import { deleteImages, type FileManagerVersion } from '../../cloud/operations/gallery'
import { AppFailure } from '../../kernel/failure'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'

/** Deletes one item in the cloud. One that isn't there any more counts as deleted. */
export async function deleteItem(
  cloud: Pick<CloudProvider, 'send'>,
  item: GalleryItemModel,
  version: FileManagerVersion,
): Promise<void> {
  try {
    await cloud.send(deleteImages([item], version))
  } catch (error) {
    if (!JSON.stringify(AppFailure.from(error).body ?? '').includes('ImageNotFound')) throw error
  }
}
