import {
  type CroppedDeerAvatar,
  createDeerProfile,
  deleteDeerAvatar,
  deleteDeerProfile,
  getDeerProfile,
  getDeerProfiles,
  updateDeerProfile,
  uploadDeerAvatar,
} from '../../cloud/api_calls/deer_profiles'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AppLogger } from '../../diagnostics/app_logger'
import { AppFailure } from '../../kernel/failure'
import { provideWhileSignedIn } from '../../kernel/scope'
import { ServerData } from '../../kernel/server_data'
import { ServerDataByKey } from '../../kernel/server_data_by_key'
import { ImageObjectUrlCache } from '../../media/image_object_url_cache'
import { cacheKey } from '../../media/media_host'
import { NetworkImageLoader } from '../../media/network_image_loader'
import {
  type DeerDetailedProfile,
  type DeerProfile,
  type DeerProfileModificationData,
  getEditableFieldsOfDeerProfile,
} from '../../models/deer/deer_profile'
import { createCurrentSightingDateTime } from '../../models/deer/sighting_date_time'

/** What happens to a profile's avatar when the profile is saved. */
export type DeerAvatarChange = 'keep' | 'remove' | CroppedDeerAvatar

export interface DeerProfileSaveResult {
  readonly id: number
  /** Whether changing the avatar succeeded. If not, the other fields of the profile are saved nevertheless. */
  readonly avatar: 'done' | 'notSaved' | 'notRemoved'
}

/**
 * A profile that is being edited. Remembers attempts to save whose outcome is unknown, so that the next attempt doesn't
 * create a duplicate.
 */
export class DeerProfileDraft {
  constructor(
    readonly original?: DeerDetailedProfile,
    public id = original?.deerProfileId,
  ) {}
  /**
   * The last attempt to create the profile: the IDs that existed before, and the name that was sent. If the response is
   * lost, they are used to find the new profile on the server.
   */
  lastAttempt: { readonly existingIds: ReadonlySet<number>; readonly name: string } | undefined
  /**
   * All fields that the user has changed, including changes that the app has failed to save. Only these fields
   * replace the values on the server.
   */
  readonly changedFields = new Set<string>()
  /** Resolves when the latest attempt to save has succeeded or failed. The next attempt waits for this. */
  lastSave: Promise<unknown> = Promise.resolve()
}

/** Loads, saves and deletes the user's deer profiles. */
export class DeerProfileUseCase {
  static readonly provided = provideWhileSignedIn(
    get => new DeerProfileUseCase(get(CloudProvider), get(NetworkImageLoader), get(ImageObjectUrlCache)),
  )

  /** The user's deer profiles, sorted by name. */
  readonly profiles = new ServerData<readonly DeerProfile[]>(async signal =>
    (await this.cloud.send(getDeerProfiles(), { signal })).sort(byName),
  )
  readonly #details = new ServerDataByKey(
    (id: number, signal) => this.cloud.send(getDeerProfile(id), { signal }),
    String,
  )
  #creationCount = 0

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send' | 'sendTogether'>,
    private readonly imageLoader: Pick<NetworkImageLoader, 'forget'>,
    private readonly objectUrls: Pick<ImageObjectUrlCache, 'forget'>,
  ) {}

  /** All fields of a profile. */
  detailsOf(id: number): ServerData<DeerDetailedProfile> {
    return this.#details.of(id)
  }

  async remove(id: number): Promise<void> {
    await this.cloud.send(deleteDeerProfile(id))
    void this.#updateList(all => all.filter(({ deerProfileId }) => deerProfileId !== id))
  }

  get isCreating(): boolean {
    return this.#creationCount > 0
  }

  /** Saves a profile. If the previous attempt is still in progress, waits until it has ended. */
  save(
    draft: DeerProfileDraft,
    data: DeerProfileModificationData,
    avatar: DeerAvatarChange,
  ): Promise<DeerProfileSaveResult> {
    const isNew = draft.original === undefined
    if (isNew) this.#creationCount++
    const saved = draft.lastSave
      .then(() => this.#save(draft, data, avatar))
      .finally(() => {
        if (isNew) this.#creationCount--
      })
    draft.lastSave = saved.catch(() => {})
    return saved
  }

  async #save(
    draft: DeerProfileDraft,
    data: DeerProfileModificationData,
    avatar: DeerAvatarChange,
  ): Promise<DeerProfileSaveResult> {
    const isNew = draft.id === undefined
    const { original } = draft
    let savedData = data
    if (draft.id === undefined) draft.id = await this.#create(draft, data)
    else if (original) savedData = await this.#saveChangedFields(original, draft.changedFields, data)
    else await this.cloud.send(updateDeerProfile(draft.id, data))
    const { id } = draft
    const saved = { id, avatar: await this.#changeAvatar(id, avatar, original?.avatarUrl) }
    const isAvatarRemoved = avatar === 'remove' && saved.avatar === 'done'
    const change = { ...savedData, ...(isAvatarRemoved && { avatarUrl: undefined }) }
    const details = this.detailsOf(id)
    if (details.value.data) details.set({ ...details.value.data, ...change })
    void details.reload()
    const listed = this.#updateList(all => withChange(all, id, change))
    if (isNew) void listed.then(() => this.#removeDuplicates(id, draft))
    return saved
  }

  dispose(): void {
    this.profiles.dispose()
    this.#details.dispose()
  }

  /**
   * Merges the user's changes into the server's current profile, and saves it. The server replaces the whole profile, so
   * without the merge, changes by another phone would be lost. Resolves to the merged profile.
   */
  async #saveChangedFields(
    original: DeerDetailedProfile,
    changedFields: Set<string>,
    data: DeerProfileModificationData,
  ): Promise<DeerProfileModificationData> {
    const initial = new Map<string, unknown>(
      Object.entries(getEditableFieldsOfDeerProfile(original, createCurrentSightingDateTime())),
    )
    for (const [key, value] of Object.entries(data)) if (value !== initial.get(key)) changedFields.add(key)
    const changes = Object.fromEntries(Object.entries(data).filter(([key]) => changedFields.has(key)))
    const request = getDeerProfile(original.deerProfileId)
    return this.cloud.sendTogether(request.path, async send => {
      const current = getEditableFieldsOfDeerProfile(await send(request), createCurrentSightingDateTime())
      const merged = { ...current, ...changes }
      await send(updateDeerProfile(original.deerProfileId, merged))
      return merged
    })
  }

  async #create(draft: DeerProfileDraft, data: DeerProfileModificationData): Promise<number> {
    const getAll = () => this.cloud.send(getDeerProfiles())
    const findCreatedId = (all: readonly DeerProfile[]) =>
      all.find(
        ({ deerProfileId, name }) =>
          name === draft.lastAttempt?.name && !draft.lastAttempt.existingIds.has(deerProfileId),
      )?.deerProfileId
    const existingId = draft.lastAttempt && findCreatedId(await getAll())
    if (existingId !== undefined) {
      await this.cloud.send(updateDeerProfile(existingId, data))
      return existingId
    }
    const existingIds =
      draft.lastAttempt?.existingIds ?? new Set((await getAll()).map(({ deerProfileId }) => deerProfileId))
    draft.lastAttempt = { existingIds, name: data.name }
    const creation = createDeerProfile(data, async ask => findCreatedId(await ask(getDeerProfiles())) !== undefined)
    const id = (await this.cloud.send(creation)) ?? findCreatedId(await getAll())
    if (id === undefined) throw new AppFailure('unclear', 'The ID of a new deer profile is unknown')
    return id
  }

  /**
   * Deletes duplicates of a new profile. They appear if the connection breaks before the response, because browsers may
   * then repeat the request by themselves.
   */
  async #removeDuplicates(id: number, { lastAttempt }: DeerProfileDraft): Promise<void> {
    const { data = [] } = this.profiles.value
    const created = data.find(({ deerProfileId }) => deerProfileId === id)
    // Duplicates have the same name and the same "last seen" time. By default, this is the exact time when the form
    // was opened, so it differs between forms.
    const seenAt = ({ dateLastSeen }: DeerProfile) => String(dateLastSeen?.wall)
    const isDuplicate = (other: DeerProfile) =>
      created && other !== created && other.name === created.name && seenAt(other) === seenAt(created)
    for (const { deerProfileId } of data.filter(
      each => isDuplicate(each) && !lastAttempt?.existingIds.has(each.deerProfileId),
    )) {
      await this.remove(deerProfileId).catch(error => AppLogger.d(`Deleting a duplicate deer profile failed: ${error}`))
    }
  }

  async #changeAvatar(
    id: number,
    change: DeerAvatarChange,
    previousUrl: string | undefined,
  ): Promise<DeerProfileSaveResult['avatar']> {
    if (change === 'keep') return 'done'
    try {
      await this.cloud.send(change === 'remove' ? deleteDeerAvatar(id) : uploadDeerAvatar(id, change))
      // Remove the old avatar from the caches. Otherwise, it would still be shown if the new one has the same URL.
      if (previousUrl) {
        this.objectUrls.forget(cacheKey(previousUrl))
        void this.imageLoader.forget(previousUrl)
      }
      return 'done'
    } catch (error) {
      AppLogger.e(`Changing the avatar of a deer profile failed: ${error}`)
      return change === 'remove' ? 'notRemoved' : 'notSaved'
    }
  }

  /** Applies a change to the list immediately, then reloads the list from the server. */
  #updateList(change: (all: readonly DeerProfile[]) => readonly DeerProfile[]): Promise<unknown> {
    const { data } = this.profiles.value
    if (data) this.profiles.set(change(data))
    return this.profiles.reload()
  }
}

const byName = (one: DeerProfile, other: DeerProfile) => (one.name < other.name ? -1 : one.name > other.name ? 1 : 0)

function withChange(
  all: readonly DeerProfile[],
  id: number,
  change: DeerProfileModificationData & { readonly avatarUrl?: undefined },
): readonly DeerProfile[] {
  const previous = all.find(({ deerProfileId }) => deerProfileId === id)
  const changed = { isArchived: false, avatarUrl: undefined, ...previous, ...change, deerProfileId: id }
  return [...all.filter(deer => deer !== previous), changed].sort(byName)
}
