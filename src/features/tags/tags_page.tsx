import { useState } from 'react'
import { useServerData } from '../../cloud/use_server_data'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { TagsUseCase } from '../../domain/gallery/tags_use_case'
import { useDependency, usePageLeaveGuard } from '../../kernel/page_context'
import type { PageProps } from '../../kernel/route'
import { getTestIdAttributes } from '../../kernel/test_attributes'
import { isValidTag, TagField } from '../../widgets/fields/tag_field'
import { ModeBanner } from '../../widgets/frames/demo_mode_banner'
import { PageFrame } from '../../widgets/frames/page_frame'
import { Button } from '../../widgets/touch/button'
import { ChosenTagsList, UnchosenTags } from './tag_lists'
import {
  addToSelectedTags,
  getExistingOrNewTag,
  getSelectableTags,
  isTagLimitPerItemReached,
  suggestTagNames,
} from './tag_selection'
import styles from './tags_page.module.css'
import { tagsTexts as texts } from './tags_texts'

/**
 * Lets the user choose tags for one or several photos: animals that the server recognizes, tags that were used before,
 * or new ones.
 */
export default function TagsPage({ argument, close }: PageProps<readonly string[] | undefined, readonly string[]>) {
  const existing = argument ?? []
  const analytics = useDependency(AnalyticsUseCase)
  const { data: available = { system: [], user: [] } } = useServerData(useDependency(TagsUseCase).tags)
  const offered = getSelectableTags(available, { existing })
  const [chosen, setChosen] = useState<readonly string[]>([])
  const [typed, setTyped] = useState('')
  const [isRefused, setRefused] = useState(false)
  const track = (how: 'Cancel' | 'Save', tags: readonly string[]) => {
    analytics.track(`Gallery Media Detail_Add Tag_${how}`, { 'Tags Added': tags })
    return true
  }
  usePageLeaveGuard(() => track('Cancel', chosen))
  const save = () => {
    // Also adds the text that is still in the field, in case the user has forgotten to confirm it.
    const hasTypedTag = isValidTag(typed)
    if (hasTypedTag && isTagLimitPerItemReached(existing, chosen)) return setRefused(true)
    const all = hasTypedTag ? addToSelectedTags(chosen, getExistingOrNewTag(available, typed.trim())) : chosen
    track('Save', all)
    close(all)
  }

  const add = (tag: string) => {
    const isTooMany = isTagLimitPerItemReached(existing, chosen)
    setRefused(isTooMany)
    if (!isTooMany) setChosen(addToSelectedTags(chosen, tag))
  }
  const addTyped = (name: string) => {
    const tag = getExistingOrNewTag(available, name)
    analytics.track('Gallery Media Detail_Add Tag_Add', { 'Tag Name': tag })
    add(tag)
  }
  const remove = (tag: string) => {
    setRefused(false)
    setChosen(chosen.filter(each => each !== tag))
  }
  return (
    <PageFrame
      title={texts.tagsTitle}
      banner={<ModeBanner />}
      bottom={
        <Button
          look="filled"
          {...getTestIdAttributes('add_tag_right_tick')}
          disabled={chosen.length === 0 && !isValidTag(typed)}
          onClick={save}
        >
          {texts.actionAdd}
        </Button>
      }
    >
      <div className={styles.field}>
        <TagField
          label={texts.tagAdd}
          value={typed}
          onValue={setTyped}
          suggestions={suggestTagNames(offered, chosen, typed)}
          onAdd={addTyped}
        />
      </div>
      <ChosenTagsList
        title={texts.tagCurrent}
        tags={chosen}
        note={isRefused ? texts.tagsCountReached : undefined}
        onRemove={remove}
      />
      <UnchosenTags offered={all => getSelectableTags(all, { existing })} chosen={chosen} onAdd={add} />
    </PageFrame>
  )
}
