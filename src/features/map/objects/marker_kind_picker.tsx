import { Ellipsis } from 'lucide-react'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { Feedback } from '../../../kernel/feedback'
import { createLazyComponent } from '../../../kernel/lazy_component'
import { useDependency } from '../../../kernel/page_context'
import { useObservableValue } from '../../../kernel/state'
import type { MarkerType } from '../../../models/map_objects/marker_types'
import { useStoredPreference } from '../../../storage/preference_store'
import text from '../../../theme/text.module.css'
import { ChoiceChip } from '../../../widgets/filters/filter_chip'
import { Icon } from '../../../widgets/icons/icon'
import { getSuggestedMarkerKinds, recentMarkerKinds } from './data/map_object_choices'
import { trackMarkerFormAnalyticsEvent } from './marker_events'
import type { MarkerFormBloc } from './marker_form_bloc'
import { MarkerKindButton } from './marker_kind_button'
import styles from './marker_kind_picker.module.css'
import { getMarkerKindName, mapObjectTexts as texts } from './objects_texts'

const AllKindsSheet = createLazyComponent(() => import('./all_marker_kinds_sheet'))

const animalTypes: readonly MarkerType[] = ['harvests', 'sightings']

/**
 * Returns the types that a saved marker may change to. A harvest can become a sighting and vice versa; all other
 * markers keep their type.
 */
const allowedTypes = (currentType: MarkerType | undefined): readonly MarkerType[] | undefined =>
  currentType && (animalTypes.includes(currentType) ? animalTypes : [currentType])

/** Lets the user choose the kind of a marker: one of three suggestions, or any other kind from a sheet. */
export function MarkerKindPicker({ form }: { readonly form: MarkerFormBloc }) {
  const feedback = useDependency(Feedback)
  const analytics = useDependency(AnalyticsUseCase)
  const { draft, savedMarker } = useObservableValue(form.state)
  const [recent] = useStoredPreference(recentMarkerKinds)
  const { type, subtype } = draft
  const picked = subtype === '' ? undefined : { type, subtype }
  const allowed = allowedTypes(savedMarker && type)
  const choose = (type: MarkerType, subtype: string) => {
    form.choose(type, subtype)
    trackMarkerFormAnalyticsEvent(analytics, form, 'subcategory')
  }
  const openAll = async () => {
    const onCategory = (type: MarkerType) =>
      trackMarkerFormAnalyticsEvent(analytics, form, 'category', { Category: texts.types[type] })
    const chosen = await feedback.sheet(AllKindsSheet, { type, subtype, allowed, onCategory })
    if (!chosen) return
    // The list of all markers contains each animal only once, either as a sighting or as a harvest. So if the marker
    // already shows an animal, keep the marker's type and only change the animal.
    const isAnimal = animalTypes.includes(type) && animalTypes.includes(chosen.type)
    choose(isAnimal && chosen.isFromAll ? type : chosen.type, chosen.subtype)
  }
  return (
    <section className={styles.picker}>
      <h3 className={text.titleMedium}>{texts.chooseKind}</h3>
      <div className={styles.tiles}>
        {getSuggestedMarkerKinds(recent, picked, allowed).map(item => {
          const isAnimal = animalTypes.includes(item.type)
          return (
            <MarkerKindButton
              key={item.subtype}
              subtype={item.subtype}
              label={getMarkerKindName(item.subtype)}
              isOn={item.subtype === subtype}
              onChoose={() => choose(isAnimal && animalTypes.includes(type) ? type : item.type, item.subtype)}
            />
          )
        })}
        <button type="button" className={styles.tile} onClick={() => void openAll()}>
          <Icon of={Ellipsis} size={32} />
          <span className={text.bodySmall}>{texts.more}</span>
        </button>
      </div>
      {animalTypes.includes(type) && (
        <fieldset className={styles.mode} aria-label={texts.mode}>
          {animalTypes.map(each => (
            <ChoiceChip
              key={each}
              label={texts.types[each]}
              isOn={each === type}
              onChange={() => form.choose(each, subtype)}
            />
          ))}
        </fieldset>
      )}
    </section>
  )
}
