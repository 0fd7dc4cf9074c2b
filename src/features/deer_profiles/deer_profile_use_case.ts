import { BehaviorSubject } from 'rxjs'
import { CloudProvider } from '../../cloud/cloud_provider'
import {
  createDeerProfile,
  type DeerAvatar,
  deleteDeerAvatar,
  deleteDeerProfile,
  getDeerProfile,
  getDeerProfiles,
  updateDeerProfile,
  uploadDeerAvatar,
} from '../../cloud/operations/deer_profiles'
import { AppLogger } from '../../diagnostics/app_logger'
import { AppFailure } from '../../kernel/failure'
import { FreshLoad } from '../../kernel/fresh_load'
import { inHome } from '../../kernel/scope'
import { failed, type Loadable, loading, ready, type Value } from '../../kernel/state'
import { cacheKey } from '../../media/media_address'
import { NetworkImageLoader } from '../../media/network_image_loader'
import { ObjectUrls } from '../../media/object_urls'
import {
  type DeerDetailedProfile,
  type DeerProfile,
  type DeerProfileModificationData,
  modificationOf,
} from '../../models/deer/deer_profile'
import { sightingNow } from '../../models/deer/sighting_time'

/** What becomes of a profile's picture when it is saved. */
export type AvatarChange = 'keep' | 'remove' | DeerAvatar

export interface SavedProfile {
  readonly id: number
  /** The profile itself is saved in any case. */
  readonly avatar: 'done' | 'notSaved' | 'notRemoved'
}

/** What the cloud has just taken. It shows at once, also where the cloud takes a while to tell it. */
export interface SavedChange {
  readonly id: number
  readonly change: DeerProfileModificationData & { readonly avatarUrl?: undefined }
}

/** A profile that is being edited. It remembers what its first try has left unclear, so that a second makes no twin. */
export class ProfileDraft {
  constructor(
    readonly former?: DeerDetailedProfile,
    public id = former?.deerProfileId,
  ) {}
  /** The profiles that there were before, and the name that was sent. */
  tried: { readonly known: ReadonlySet<number>; readonly name: string } | undefined
  /** What the user has changed in any try. */
  readonly changed = new Set<string>()
  /** Ends with the latest try, well or not. */
  ended: Promise<unknown> = Promise.resolve()
}

/** The user's deer: the list of all, and everything that changes it. */
export class DeerProfileUseCase {
  static readonly provided = inHome(
    get => new DeerProfileUseCase(get(CloudProvider), get(NetworkImageLoader), get(ObjectUrls)),
  )

  readonly #profiles = new BehaviorSubject<Loadable<readonly DeerProfile[]>>(loading())
  readonly #load = new FreshLoad(signal => this.#ask(signal))
  readonly #saved = new BehaviorSubject<SavedChange | undefined>(undefined)
  /** The latest, also when nobody waited for it any more. */
  readonly saved: Value<SavedChange | undefined> = this.#saved
  #creating = 0

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly pictures: Pick<NetworkImageLoader, 'forget'>,
    private readonly shownPictures: Pick<ObjectUrls, 'forget'>,
  ) {}

  /** In the order of their names. */
  get profiles(): Value<Loadable<readonly DeerProfile[]>> {
    return this.#profiles
  }

  refresh(when?: 'after'): Promise<void> {
    return this.#load.run(when)
  }

  getProfile(id: number, signal?: AbortSignal): Promise<DeerDetailedProfile> {
    return this.cloud.send(getDeerProfile(id), { signal })
  }

  async remove(id: number): Promise<void> {
    await this.cloud.send(deleteDeerProfile(id))
    void this.#show(all => all.filter(({ deerProfileId }) => deerProfileId !== id))
  }

  /** Whether a new deer is on its way to the cloud. */
  get isCreating(): boolean {
    return this.#creating > 0
  }

  /** Who has stopped waiting for a slow try can save again: the next one begins when it is over. */
  save(draft: ProfileDraft, data: DeerProfileModificationData, avatar: AvatarChange): Promise<SavedProfile> {
    const isNew = draft.former === undefined
    if (isNew) this.#creating++
    const saved = draft.ended
      .then(() => this.#save(draft, data, avatar))
      .finally(() => {
        if (isNew) this.#creating--
      })
    draft.ended = saved.catch(() => {})
    return saved
  }

  async #save(draft: ProfileDraft, data: DeerProfileModificationData, avatar: AvatarChange): Promise<SavedProfile> {
    const isNew = draft.id === undefined
    const notes = await this.#withNews(draft, data)
    if (draft.id === undefined) draft.id = await this.#create(draft, notes)
    else await this.cloud.send(updateDeerProfile(draft.id, notes))
    const { id, former } = draft
    const saved = { id, avatar: await this.#changeAvatar(id, avatar, former?.avatarUrl) }
    const hasLostFace = avatar === 'remove' && saved.avatar === 'done'
    const change = { ...notes, ...(hasLostFace && { avatarUrl: undefined }) }
    this.#saved.next({ id, change })
    const listed = this.#show(all => withChange(all, { id, change }))
    if (isNew) void listed.then(() => this.#removeTwins(id, draft))
    return saved
  }

  dispose(): void {
    this.#load.dispose()
    this.#profiles.complete()
    this.#saved.complete()
  }

  /** The cloud takes a profile as a whole: what the user hasn't touched stays as another phone has left it. */
  async #withNews({ former, changed }: ProfileDraft, data: DeerProfileModificationData) {
    if (!former) return data
    const shown = new Map<string, unknown>(Object.entries(modificationOf(former, sightingNow())))
    for (const [key, value] of Object.entries(data)) if (value !== shown.get(key)) changed.add(key)
    // On a bad line it is asked for as patiently as the change is sent.
    const question = { ...getDeerProfile(former.deerProfileId), ifUnclear: 'repeat' } as const
    const present = modificationOf(await this.cloud.send(question), sightingNow())
    return { ...present, ...Object.fromEntries(Object.entries(data).filter(([key]) => changed.has(key))) }
  }

  async #create(draft: ProfileDraft, data: DeerProfileModificationData): Promise<number> {
    const getAll = () => this.cloud.send(getDeerProfiles())
    const numberOf = (all: readonly DeerProfile[]) =>
      all.find(({ deerProfileId, name }) => name === draft.tried?.name && !draft.tried.known.has(deerProfileId))
        ?.deerProfileId
    const made = draft.tried && numberOf(await getAll())
    if (made !== undefined) {
      await this.cloud.send(updateDeerProfile(made, data))
      return made
    }
    const known = draft.tried?.known ?? new Set((await getAll()).map(({ deerProfileId }) => deerProfileId))
    draft.tried = { known, name: data.name }
    const wasCreated = createDeerProfile(data, async ask => numberOf(await ask(getDeerProfiles())) !== undefined)
    const id = (await this.cloud.send(wasCreated)) ?? numberOf(await getAll())
    if (id === undefined) throw new AppFailure('unclear', 'A new deer profile has no number')
    return id
  }

  /** Browsers send again by themselves what breaks off before its answer: then a new deer is there twice. */
  async #removeTwins(id: number, { tried }: ProfileDraft): Promise<void> {
    const { data = [] } = this.#profiles.value
    const made = data.find(({ deerProfileId }) => deerProfileId === id)
    // That is the moment at which its form was opened, unless the user knows better.
    const seenAt = ({ dateLastSeen }: DeerProfile) => String(dateLastSeen?.wall)
    const isTwin = (other: DeerProfile) =>
      made && other !== made && other.name === made.name && seenAt(other) === seenAt(made)
    for (const { deerProfileId } of data.filter(each => isTwin(each) && !tried?.known.has(each.deerProfileId))) {
      await this.remove(deerProfileId).catch(error => AppLogger.d(`A twin stays: ${error}`))
    }
  }

  async #changeAvatar(id: number, change: AvatarChange, former: string | undefined): Promise<SavedProfile['avatar']> {
    if (change === 'keep') return 'done'
    try {
      await this.cloud.send(change === 'remove' ? deleteDeerAvatar(id) : uploadDeerAvatar(id, change))
      // The new one may have the old one's address.
      if (former) {
        this.shownPictures.forget(cacheKey(former))
        void this.pictures.forget(former)
      }
      return 'done'
    } catch (error) {
      AppLogger.e(`The avatar of a deer profile wasn't changed: ${error}`)
      return change === 'remove' ? 'notRemoved' : 'notSaved'
    }
  }

  /** What has changed is in the list before that comes anew. */
  #show(change: (all: readonly DeerProfile[]) => readonly DeerProfile[]): Promise<void> {
    const { data } = this.#profiles.value
    if (data) this.#profiles.next(ready(change(data)))
    return this.refresh('after')
  }

  async #ask(signal: AbortSignal): Promise<'ready' | 'failed'> {
    this.#profiles.next(loading(this.#profiles.value))
    try {
      const profiles = await this.cloud.send(getDeerProfiles(), { signal })
      if (!signal.aborted) this.#profiles.next(ready(profiles.sort(byName)))
      return 'ready'
    } catch (error) {
      if (!signal.aborted) this.#profiles.next(failed(AppFailure.from(error), this.#profiles.value))
      return 'failed'
    }
  }
}

const byName = (one: DeerProfile, other: DeerProfile) => (one.name < other.name ? -1 : one.name > other.name ? 1 : 0)

function withChange(all: readonly DeerProfile[], { id, change }: SavedChange): readonly DeerProfile[] {
  const former = all.find(({ deerProfileId }) => deerProfileId === id)
  const changed = { isArchived: false, avatarUrl: undefined, ...former, ...change, deerProfileId: id }
  return [...all.filter(deer => deer !== former), changed].sort(byName)
}
