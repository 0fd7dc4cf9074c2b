import { route } from '../../kernel/route'
import type { FilterSource } from '../../widgets/filters/filter_analytics'

/** Asks for tags to add to media: gets those that a photo has already, none for several photos. Gives the new ones. */
export const tagsRoute = route<readonly string[] | undefined, readonly string[]>('/tags', () => import('./tags_page'))

export interface FilterTagsArgument {
  readonly tags: readonly string[]
  readonly source: FilterSource
}

/** Asks for the tags to filter by. */
export const filterTagsRoute = route<FilterTagsArgument, readonly string[]>(
  '/filter_tags',
  () => import('./filter_tags_page'),
)
