import { BehaviorSubject } from 'rxjs'
import { InMemorySynchronousStorage } from '../platform/synchronous_storage'
import { Folder } from '../storage/folder'
import { PreferenceStore } from '../storage/preference_store'
import { InMemorySecureStore } from './in_memory_secure_store'

/**
 * Simulates a `UserFolder` with the open folder of a remembered user. Pass the same stores twice to simulate a restart of
 * the app.
 */
export function createUserFolderForTests({
  secureStore = new InMemorySecureStore(),
  storage = new InMemorySynchronousStorage(),
} = {}) {
  const folder = new Folder({ secureStore, preferences: new PreferenceStore(storage) }, 'kept', 'test')
  return { current: new BehaviorSubject<Folder | undefined>(folder), isRemembered: true }
}
