import { InMemorySynchronousStorage } from '../platform/synchronous_storage'
import { PreferenceStore } from './preference_store'

/**
 * Creates the `PreferenceStore` of a signed-in user for tests, which keeps its values in memory. Pass the same `storage`
 * twice to simulate a restart of the app.
 */
export const createInMemoryPreferenceStore = (storage = new InMemorySynchronousStorage()) =>
  new PreferenceStore(storage).forUser({ user: 'test', kept: 'kept' })
