import type { KeyValueStore } from '../../storage/key_value_store'

/** The box (table) with the path that the user is recording, until it's saved. */
export const recordedWalkTableName = 'WalkDB'

/** The box (table) with the marker, line or area that the user is editing, until it's saved. */
export const unsavedMapObjectTableName = 'MapWorkDB'

/**
 * Whether the user has work on the map that they haven't saved yet. Signing out deletes it. Rejects if the phone's
 * database can't be read.
 */
export async function hasUnsavedMapWork(keyValueStore: Pick<KeyValueStore, 'count'>): Promise<boolean> {
  const counts = await Promise.all(
    [recordedWalkTableName, unsavedMapObjectTableName].map(box => keyValueStore.count(box)),
  )
  return counts.some(count => count > 0)
}
