/*
 * Shows filter chips that really edit a filter when removed. The chips are derived from one filter
 * on each render, and every condition carries the filter that remains without it, so removing a
 * chip just stores that one. Both chip lines read the same state, hence a chip removed from one
 * vanishes from the other as well. The choice chips and the tags keep state of their own.
 */
import { Clock } from 'lucide-react'
import { useState } from 'react'
import { type FilterModel, unrestrictedGalleryFilter } from '../../src/models/gallery/filter_model'
import { getActiveFilterConditions } from '../../src/widgets/filters/active_filter_conditions'
import { ActiveFilterChip, ChoiceChip, DropdownChip } from '../../src/widgets/filters/filter_chip'
import styles from '../../src/widgets/filters/filter_chip.module.css'
import { TagsWrapperWidget } from '../../src/widgets/filters/tag_chips'
import { KitScope } from '../kit_scope'
import { Bleed, State } from '../state'

export const title = 'Filters, tags'

const animals = ['White Tail Buck', 'Turkey Tom', 'Human', 'Split G2']
/**
 * Starts from the unrestricted filter, so only the fields listed here can differ from it. The
 * times are built while the module loads, which means that the global Temporal must exist before
 * this module is imported.
 */
const sample: FilterModel = {
  ...unrestrictedGalleryFilter,
  startTime: Temporal.PlainTime.from('05:00'),
  endTime: Temporal.PlainTime.from('11:00'),
  moonPhase: ['newMoon', 'fullMoon'],
  windDirections: ['north', 'northNorthEast'],
  cameras: [{ id: 'creek', name: 'Creek Crossing', isForeign: false }],
  tags: ['White Tail Buck'],
}

export default function Filters() {
  const [filter, setFilter] = useState(sample)
  // A single name is stored, so switching one chip on switches the others off.
  const [part, setPart] = useState('Morning')
  // Removal keeps every tag that differs from the removed one, so equal tags would go together.
  const [tags, setTags] = useState<readonly string[]>(animals)
  // Computed from the current filter rather than stored, so the chips can't get out of step with
  // it. The line over the map takes out the tag of each condition before spreading the rest into
  // the chip; the first line passes it along.
  const parts = getActiveFilterConditions(filter, 'imperial')
  return (
    <KitScope>
      <State name="restrictions of a filter">
        <Bleed>
          <div className={styles.line}>
            {parts.map(each => (
              <ActiveFilterChip key={each.id} {...each} onRemove={() => setFilter(each.without)} />
            ))}
          </div>
        </Bleed>
      </State>
      <State name="over a map">
        <Bleed>
          <div className={styles.line} data-over="map" style={{ background: '#35402f' }}>
            <DropdownChip label="Today" icon={Clock} onOpen={() => {}} />
            <span className={styles.rule} />
            {parts.map(({ tag, ...each }) => (
              <ActiveFilterChip key={each.id} {...each} onRemove={() => setFilter(each.without)} />
            ))}
          </div>
        </Bleed>
      </State>
      <State name="chips that can be selected">
        {['Morning', 'Midday', 'Evening'].map(name => (
          <ChoiceChip key={name} label={name} isOn={part === name} onChange={isOn => setPart(isOn ? name : '')} />
        ))}
      </State>
      <State name="tags that can be removed">
        <TagsWrapperWidget tags={tags} onRemove={tag => setTags(tags.filter(each => each !== tag))} />
      </State>
    </KitScope>
  )
}
