import { useState } from 'react'
import type { DialogProps } from '../../../kernel/feedback'
import {
  getMarkerTypeOfSubtype,
  type MarkerType,
  markerSubtypeKeys,
  markerTypes,
} from '../../../models/map_objects/marker_types'
import text from '../../../theme/text.module.css'
import { sortByName } from '../../../utils/text'
import { TextField } from '../../../widgets/fields/text_field'
import { ChoiceChip } from '../../../widgets/filters/filter_chip'
import { useDialogAccessibleName } from '../../../widgets/frames/dialog_accessible_name'
import { MarkerKindButton } from './marker_kind_button'
import styles from './marker_kind_picker.module.css'
import { getMarkerKindName, mapObjectTexts as texts } from './objects_texts'

interface AllKindsArgument {
  readonly type: MarkerType
  readonly subtype: string
  /** The marker types that the user can choose. Undefined if there is no restriction. */
  readonly allowed?: readonly MarkerType[] | undefined
  readonly onCategory: (type: MarkerType) => void
}

interface ChosenKind {
  readonly type: MarkerType
  readonly subtype: string
  /** Whether the user has chosen a subtype without first choosing a type. `type` is then the subtype's default. */
  readonly isFromAll: boolean
}

const groupTexts: Readonly<Record<string, string>> = texts.groups
const minSearchLength = 2

/** Searchable list of all kinds of markers. Resolves to the kind that the user chooses. */
export default function AllMarkerKindsSheet({ argument, close }: DialogProps<AllKindsArgument, ChosenKind>) {
  const { type: currentType, subtype: chosen, allowed, onCategory } = argument
  useDialogAccessibleName(texts.allKinds)
  const [type, setType] = useState<MarkerType>(allowed ? currentType : 'all')
  const [searchText, setSearchText] = useState('')
  const query = searchText.trim().toLowerCase()
  const matchesQuery = (key: string) =>
    query.length < minSearchLength || [key, getMarkerKindName(key)].some(name => name.toLowerCase().includes(query))
  const groups = Object.entries(markerSubtypeKeys(type))
    .map(([group, keys]) => ({ group, keys: sortByName(keys.filter(matchesQuery), getMarkerKindName) }))
    .filter(({ keys }) => keys.length > 0)
  const choose = (subtype: string) =>
    close({ subtype, type: type === 'all' ? getMarkerTypeOfSubtype(subtype) : type, isFromAll: type === 'all' })
  return (
    <div className={styles.all}>
      <TextField
        label={texts.searchKind}
        value={searchText}
        hasHelp={false}
        enterKeyHint="search"
        autoComplete="off"
        onValue={setSearchText}
      />
      <div className={styles.types}>
        {(allowed ?? markerTypes.filter(each => each !== 'custom')).map(each => (
          <ChoiceChip
            key={each}
            label={texts.types[each]}
            isOn={each === type}
            onChange={() => {
              setType(each)
              onCategory(each)
            }}
          />
        ))}
      </div>
      <div className={styles.groups}>
        {groups.map(({ group, keys }) => (
          <section key={group} className={styles.group}>
            {type !== 'all' && <h3 className={text.titleMedium}>{groupTexts[group]}</h3>}
            <div className={styles.tiles}>
              {keys.map(key => (
                <MarkerKindButton
                  key={key}
                  subtype={key}
                  label={getMarkerKindName(key)}
                  isOn={key === chosen}
                  onChoose={() => choose(key)}
                />
              ))}
            </div>
          </section>
        ))}
        {groups.length === 0 && <p className={text.bodyLarge}>{texts.noKindFound(searchText.trim())}</p>}
      </div>
    </div>
  )
}
