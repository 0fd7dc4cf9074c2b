import type { SecureStore } from '../platform/secure_store'
import { generateUuid } from '../utils/generate_uuid'
import { type FolderPlace, nameInFolder } from './folder_names'
import { KeyValueStore } from './key_value_store'
import type { PreferenceStore } from './preference_store'

interface PhoneStores {
  readonly secureStore: SecureStore
  readonly preferences: PreferenceStore
}

/**
 * The places for everything that the phone stores for one user. Their names contain a random one, which only
 * `UserFolder` knows. To delete the user's data is to forget this name. Whoever works for a user keeps their folder, so
 * that late work can't reach the next user.
 */
export class Folder {
  readonly secureStore: Pick<SecureStore, 'read' | 'write' | 'writeAll'>
  readonly preferences: PreferenceStore

  /** `kept` is the name of a second folder, for what the same user finds again after a sign-out. */
  constructor(
    { secureStore, preferences }: PhoneStores,
    readonly kept: string = generateUuid(),
    readonly name: string = generateUuid(),
    readonly database: KeyValueStore = Folder.openDatabase(name),
  ) {
    const nameOfText = (key: string) => nameInFolder(name, key)
    this.secureStore = {
      read: key => secureStore.read(nameOfText(key)),
      write: (key, text) => secureStore.write(nameOfText(key), text),
      writeAll: texts =>
        secureStore.writeAll(Object.fromEntries(Object.entries(texts).map(([key, text]) => [nameOfText(key), text]))),
    }
    this.preferences = preferences.forUser({ user: name, kept })
  }

  static openDatabase(name: string): KeyValueStore {
    return new KeyValueStore(nameInFolder(name, 'data'))
  }

  /** Only accepts places that are deleted with the folder. */
  nameOf(place: FolderPlace): string {
    return nameInFolder(this.name, place)
  }
}
