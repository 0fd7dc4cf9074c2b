/*
 * Edits a copy of the tags in the current filter and returns the result by closing the page.
 * Tapping tags in the two lists changes only `chosen`; the caller gets it when the user saves, or
 * an empty list when the user resets. Saving, resetting and going back are each reported to
 * analytics with the source that the page was opened from.
 */
import { Tag } from 'lucide-react'
import { useState } from 'react'
import { useServerData } from '../../cloud/use_server_data'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { TagsUseCase } from '../../domain/gallery/tags_use_case'
import { useDependency } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import { getTagFilterAnalyticsProperties, trackFilterRowInteraction } from '../../widgets/filters/filter_analytics'
import { ModeBanner } from '../../widgets/frames/demo_mode_banner'
import { PageFrame } from '../../widgets/frames/page_frame'
import { useBackNavigationAnalytics } from '../../widgets/frames/use_back_navigation_analytics'
import { PlaceholderWidget } from '../../widgets/states/placeholders_and_shimmering_skeletons'
import { Button } from '../../widgets/touch/button'
import { ChosenTagsList, UnchosenTags } from './tag_lists'
import { addToSelectedTags, getSelectableTags } from './tag_selection'
import type { TagFilterPageArgs } from './tags_routes'
import { tagsTexts as texts } from './tags_texts'

/** Lets the user choose tags to filter by. Photos match if they have at least one of the chosen tags. */
export default function FilterTagsPage({ argument, close }: PageProps<TagFilterPageArgs, readonly string[]>) {
  const { tags: initial, source } = argument
  const { data: available } = useServerData(useDependency(TagsUseCase).tags)
  const analytics = useDependency(AnalyticsUseCase)
  // Starts with the caller's list. Each change creates a new array, so `initial` stays intact for
  // the comparison below.
  const [chosen, setChosen] = useState(initial)
  // While the tags are loading, `available` is undefined and this is false, so the lists appear
  // with their own loading state. It is also false if the filter already contains tags, so that
  // these can still be removed.
  const hasNoTags = available?.user.length === 0 && initial.length === 0
  const save = () => {
    trackFilterRowInteraction(analytics, source, 'tagsPage', 'Save', getTagFilterAnalyticsProperties(chosen))
    close(chosen)
  }
  // Closes at once with an empty list instead of clearing `chosen` and waiting for a save.
  const reset = () => {
    trackFilterRowInteraction(analytics, source, 'tagsPage', 'Default')
    close([])
  }
  useBackNavigationAnalytics(() => trackFilterRowInteraction(analytics, source, 'tagsPage', 'Back'))

  // Compares regardless of order, given that neither list has duplicates: ['Hog', 'Deer'] against
  // ['Deer', 'Hog'] is unchanged. Removing the only initial tag gives lengths 0 and 1, so saving
  // is possible although the reset button is disabled.
  const isChanged = chosen.length !== initial.length || chosen.some(tag => !initial.includes(tag))
  return (
    <PageFrame
      title={texts.tags}
      banner={<ModeBanner />}
      bottom={
        <>
          <Button disabled={chosen.length === 0} onClick={reset}>
            {texts.actionSetToDefault}
          </Button>
          <Button look="filled" disabled={!isChanged} onClick={save}>
            {texts.actionSave}
          </Button>
        </>
      }
    >
      {hasNoTags ? (
        <PlaceholderWidget image={Tag} title={texts.noTags} ignoreConnectivity />
      ) : (
        <>
          <ChosenTagsList
            title={texts.tagsSelected}
            tags={chosen}
            onRemove={tag => setChosen(chosen.filter(each => each !== tag))}
          />
          <UnchosenTags
            offered={available => getSelectableTags(available, { isUsedOnly: true })}
            chosen={chosen}
            onAdd={tag => setChosen(addToSelectedTags(chosen, tag))}
          />
        </>
      )}
    </PageFrame>
  )
}
