/*
 * Shows the two halves of a tag picker: the chosen tags, which can be removed, and the available
 * ones, which can be added. Neither half keeps the selection. Both get it from the page and report
 * taps through callbacks, so a tag moves between them when the page passes a new list. Only
 * UnchosenTags loads data, and the page decides through `offered` which of the loaded tags appear.
 */
import { useServerData } from '../../cloud/use_server_data'
import { TagsUseCase } from '../../domain/gallery/tags_use_case'
import { useDependency } from '../../kernel/page_context'
import { getTagLabelAndColors } from '../../models/gallery/recognized_animals_and_boxes'
import text from '../../theme/text.module.css'
import { sortByName } from '../../utils/text'
import { TagsWrapperWidget } from '../../widgets/filters/tag_chips'
import { LoadableView } from '../../widgets/states/loadable_view'
import { ShaderProgressWidget } from '../../widgets/states/placeholders_and_shimmering_skeletons'
import styles from './tag_lists.module.css'
import { isTagChosen, type SelectableTags } from './tag_selection'
import { tagsTexts as texts } from './tags_texts'

interface ChosenTagsListProps {
  readonly title: string
  readonly tags: readonly string[]
  readonly note?: string | undefined
  readonly onRemove: (tag: string) => void
}

/** The tags that the user has chosen so far. */
export function ChosenTagsList({ title, tags, note, onRemove }: ChosenTagsListProps) {
  // The paragraph for the note is rendered even without a note: screen readers announce changes
  // reliably only in a live region that already exists.
  return (
    <section className={styles.list}>
      <h2 className={text.titleMedium}>{title}</h2>
      <p className={`${styles.note} ${text.bodyMedium}`} aria-live="polite">
        {note}
      </p>
      <TagsWrapperWidget tags={tags} empty={texts.tagsChosenEmpty} onRemove={onRemove} />
    </section>
  )
}

interface UnchosenTagsProps {
  /**
   * Called during rendering with the loaded tags, so it should only compute and have no side
   * effects.
   */
  readonly offered: (known: { readonly system: readonly string[]; readonly user: readonly string[] }) => SelectableTags
  readonly chosen: readonly string[]
  readonly onAdd: (tag: string) => void
}

/** The available tags that aren't chosen yet. */
export function UnchosenTags({ offered, chosen, onAdd }: UnchosenTagsProps) {
  // The resource itself is kept, not just its value, because retrying after a failure reloads the
  // same one.
  const { tags } = useDependency(TagsUseCase)
  const available = useServerData(tags)
  // Runs on each render, so a tag that is removed from `chosen` is offered again without further
  // bookkeeping.
  const unchosen = (list: readonly string[]) => list.filter(tag => !isTagChosen(chosen, tag))
  const skeleton = (
    <ShaderProgressWidget>
      {['a', 'b', 'c'].map(line => (
        <div key={line} className={styles.waiting} />
      ))}
    </ShaderProgressWidget>
  )
  return (
    <LoadableView value={available} skeleton={skeleton} failed={texts.tagsFailed} onRetry={() => void tags.reload()}>
      {all => {
        const { common, custom } = offered(all)
        // Filters out chosen tags before checking the length, so a group whose tags are all chosen
        // disappears together with its heading. If both groups are empty, nothing is rendered.
        const lists = [
          { title: texts.tagCommon, list: unchosen(common) },
          { title: texts.tagsCustom, list: unchosen(custom) },
        ].filter(({ list }) => list.length > 0)
        // Sorts by the displayed label, which can differ from the tag: “White Tail Buck” is
        // displayed as “Whitetail Buck”.
        return lists.map(({ title, list }) => (
          <section key={title} className={styles.list}>
            <h2 className={text.titleMedium}>{title}</h2>
            <TagsWrapperWidget tags={sortByName(list, tag => getTagLabelAndColors(tag).label)} onTap={onAdd} />
          </section>
        ))
      }}
    </LoadableView>
  )
}
