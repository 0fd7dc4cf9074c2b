import { BehaviorSubject } from 'rxjs'
import { CloudProvider } from '../../cloud/cloud_provider'
import {
  getMediaById,
  getSystemTags,
  getUserTags,
  type ImageIdModel,
  setTags,
  updateImage,
} from '../../cloud/operations/gallery'
import { AppLogger } from '../../diagnostics/app_logger'
import { Gatekeeper } from '../../diagnostics/gatekeeper'
import { AppFailure } from '../../kernel/failure'
import { FreshLoad } from '../../kernel/fresh_load'
import { inHome } from '../../kernel/scope'
import { failed, type Loadable, loading, ready, type Value } from '../../kernel/state'

/** The tags there are, each once. */
export interface KnownTags {
  /** The animals that the cloud can recognise. */
  readonly system: readonly string[]
  /** Those that are on the user's media. */
  readonly user: readonly string[]
}

const freshForMs = 60_000

/** Knows the tags that media may have, and gives them to media. */
export class TagsUseCase {
  static readonly provided = inHome(get => new TagsUseCase(get(CloudProvider), get(Gatekeeper)))

  readonly #tags = new BehaviorSubject<Loadable<KnownTags>>({ status: 'loading' })
  readonly #load = new FreshLoad(signal => this.#loadAll(signal))

  constructor(
    private readonly cloud: CloudProvider,
    private readonly gatekeeper: Pick<Gatekeeper, 'isOn'>,
  ) {}

  get tags(): Value<Loadable<KnownTags>> {
    return this.#tags
  }

  /** Never fails; the outcome shows in `tags`. */
  async load({ isChanged = false } = {}): Promise<void> {
    if (isChanged) await this.#load.run('after')
    else if (!this.#load.isFresh(freshForMs)) await this.#load.run()
  }

  /** The cloud takes an item's tags as a whole: it is asked for them first, as another phone may have added some. */
  async removeTag({ imageGuid, deviceId }: ImageIdModel, name: string): Promise<void> {
    const question = { ...getMediaById({ imageGuid, deviceId }, this.#version), ifUnclear: 'repeat' } as const
    const present = await this.cloud.send(question)
    if (!present) throw new AppFailure('refused', 'The item has gone')
    const tags = present.imageTags.filter(tag => tag.name !== name)
    await this.cloud.send(updateImage({ imageGuid, deviceId, tags }, this.#version))
    void this.load({ isChanged: true })
  }

  /** Each of the media keeps the tags that it has. */
  async addTags(media: readonly ImageIdModel[], names: readonly string[]): Promise<void> {
    const ids = media.map(({ imageGuid, deviceId }) => ({ imageGuid, deviceId }))
    await this.cloud.send(setTags(ids, names, this.#version))
    void this.load({ isChanged: true })
  }

  dispose(): void {
    this.#load.dispose()
  }

  get #version() {
    return { oldApi: this.gatekeeper.isOn('oldFileManagerApi') }
  }

  async #loadAll(signal: AbortSignal): Promise<'ready' | 'failed'> {
    this.#tags.next(loading(this.#tags.value))
    try {
      const [system, user] = await Promise.all([
        this.cloud.send(getSystemTags(), { signal }),
        this.cloud.send(getUserTags(), { signal }),
      ])
      if (!signal.aborted) this.#tags.next(ready({ system: [...new Set(system)], user: [...new Set(user)] }))
      return 'ready'
    } catch (error) {
      if (signal.aborted) return 'failed'
      AppLogger.e('The tags did not come', error)
      this.#tags.next(failed(AppFailure.from(error), this.#tags.value))
      return 'failed'
    }
  }
}

/** Blanks around it and capitals make no other tag. */
export const isSameTag = (one: string, other: string): boolean =>
  one.trim().toLowerCase() === other.trim().toLowerCase()
