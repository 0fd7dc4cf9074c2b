import { defineTexts } from '../../kernel/texts'
import { photos, tryAgain } from './bulk_texts'

export const trashTexts = defineTexts({
  deletedMediaPageTitle: 'Deleted photos',
  deletedMediaRetentionBanner: 'Photos stay here for a while. Then they’re gone for good.',
  failed: 'Your deleted photos didn’t load',
  emptyTitle: 'Nothing deleted',
  emptyHint: 'Photos that you delete wait here for a while.',

  actionRestore: 'Restore',
  deletedMediaRestoreTitle: (count: number) => `Restore ${photos(count)}?`,
  deletedMediaRestoreMessage: (count: number) =>
    count === 1 ? 'It goes back to its place in your gallery.' : 'They go back to their place in your gallery.',
  restoring: 'Restoring photos',
  restored: (count: number) => (count === 1 ? 'Photo restored' : `${photos(count)} restored`),
  notRestored: (count: number) => (count === 1 ? '1 photo wasn’t restored' : `${photos(count)} weren’t restored`),

  actionRemove: 'Delete for good',
  deletedMediaRemoveTitle: (count: number) => `Delete ${photos(count)} for good?`,
  deletedMediaRemoveMessage: (count: number) => `Nobody can bring ${count === 1 ? 'it' : 'them'} back after that.`,
  removing: 'Deleting photos',
  removed: (count: number) => (count === 1 ? 'Photo deleted for good' : `${photos(count)} deleted for good`),
  notRemoved: (count: number) => (count === 1 ? '1 photo wasn’t deleted' : `${photos(count)} weren’t deleted`),

  stillHere: (count: number, isOffline: boolean) =>
    `${count === 1 ? 'It’s' : 'They’re'} still here, and still selected. ${tryAgain(isOffline)}`,
  deletedMediaNotFound: 'These photos are no longer in the cloud.',
  stopped: (done: number) => `Stopped after ${photos(done)}.`,
})
