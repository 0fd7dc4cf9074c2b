import { defineRoute } from '../../kernel/route'
import type { FilterSource } from '../../widgets/filters/filter_analytics'

/**
 * Lets the user choose tags to add to media. The argument contains the existing tags of a single photo, and is
 * undefined for several photos. Resolves to the new tags.
 */
export const tagSelectionRoute = defineRoute<readonly string[] | undefined, readonly string[]>(
  '/tags',
  () => import('./tags_page'),
)

export interface TagFilterPageArgs {
  readonly tags: readonly string[]
  readonly source: FilterSource
}

export const tagFilterRoute = defineRoute<TagFilterPageArgs, readonly string[]>(
  '/filter_tags',
  () => import('./filter_tags_page'),
)
