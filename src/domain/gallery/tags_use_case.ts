import { getMediaById, type ImageIdModel, updateImage } from '../../cloud/api_calls/gallery'
import { getSystemTags, getUserTags, setTags } from '../../cloud/api_calls/tags_and_recognized_animals'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AppLogger } from '../../diagnostics/app_logger'
import { Gatekeeper } from '../../diagnostics/feature_flags/gatekeeper'
import { AppFailure } from '../../kernel/failure'
import { provideWhileSignedIn } from '../../kernel/scope'
import { ServerData } from '../../kernel/server_data'

/** All available tags, without duplicates. */
export interface SystemAndUserTags {
  /** Animals that the server can recognize. */
  readonly system: readonly string[]
  /** Tags of the user's media. */
  readonly user: readonly string[]
}

/** Loads the available tags, and adds or removes tags of media. */
export class TagsUseCase {
  static readonly provided = provideWhileSignedIn(get => new TagsUseCase(get(CloudProvider), get(Gatekeeper)))

  /** The available tags. */
  readonly tags = new ServerData(signal => this.#fetchAll(signal), {
    freshForMs: 60_000,
    onError: failure => AppLogger.e('Failed to load the tags', failure),
  })

  constructor(
    private readonly cloud: CloudProvider,
    private readonly gatekeeper: Pick<Gatekeeper, 'isOn'>,
  ) {}

  /**
   * Removes a tag from an item. The server replaces all tags of the item, so the current tags are loaded first: another
   * phone may have added some.
   */
  async removeTag({ imageGuid, deviceId }: ImageIdModel, name: string): Promise<void> {
    // With the path of `setTags`, so that adding and removing tags wait for each other.
    await this.cloud.sendTogether(setTags([], []).path, async send => {
      const item = await send(getMediaById({ imageGuid, deviceId }, this.#version))
      if (!item) throw new AppFailure('refused', 'The item no longer exists')
      const tags = item.imageTags.filter(tag => tag.name !== name)
      await send(updateImage({ imageGuid, deviceId, tags }, this.#version))
    })
    void this.tags.reload()
  }

  /** Adds tags to media. Their existing tags stay. */
  async addTags(media: readonly ImageIdModel[], names: readonly string[]): Promise<void> {
    const ids = media.map(({ imageGuid, deviceId }) => ({ imageGuid, deviceId }))
    await this.cloud.send(setTags(ids, names, this.#version))
    void this.tags.reload()
  }

  dispose(): void {
    this.tags.dispose()
  }

  get #version() {
    return { oldApi: this.gatekeeper.isOn('oldFileManagerApi') }
  }

  async #fetchAll(signal: AbortSignal): Promise<SystemAndUserTags> {
    const [system, user] = await Promise.all([
      this.cloud.send(getSystemTags(), { signal }),
      this.cloud.send(getUserTags(), { signal }),
    ])
    return { system: [...new Set(system)], user: [...new Set(user)] }
  }
}

export const isSameTag = (one: string, other: string): boolean =>
  one.trim().toLowerCase() === other.trim().toLowerCase()
