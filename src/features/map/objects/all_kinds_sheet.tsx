import { useState } from 'react'
import type { DialogProps } from '../../../kernel/feedback'
import {
  type MarkerType,
  markerSubtypeKeys,
  markerTypes,
  typeOfSubtype,
} from '../../../models/map_objects/marker_types'
import text from '../../../theme/text.module.css'
import { TextField } from '../../../widgets/fields/text_field'
import { ChoiceChip } from '../../../widgets/filters/filter_chip'
import { useDialogName } from '../../../widgets/frames/dialog_name'
import styles from './kind_picker.module.css'
import { KindTile } from './kind_tile'
import { subtypeName, objectsTexts as texts } from './objects_texts'

interface AllKindsArgument {
  readonly type: MarkerType
  readonly subtype: string
  /** The types that the marker may change to. */
  readonly allowed?: readonly MarkerType[] | undefined
  readonly onCategory: (type: MarkerType) => void
}

interface ChosenKind {
  readonly type: MarkerType
  readonly subtype: string
  /**
   * Whether the user chose the kind from the list of all types. `type` is then the default type of this kind, not the
   * user's choice.
   */
  readonly isFromAll: boolean
}

const groupTexts: Readonly<Record<string, string>> = texts.groups
const minSearchLength = 2
const sortByName = (subtypes: readonly string[]) =>
  subtypes.toSorted((one, other) => subtypeName(one).localeCompare(subtypeName(other)))

/** Searchable list of all kinds of markers. Resolves to the kind that the user chooses. */
export default function AllKindsSheet({ argument, close }: DialogProps<AllKindsArgument, ChosenKind>) {
  const { type: currentType, subtype: chosen, allowed, onCategory } = argument
  useDialogName(texts.allKinds)
  const [type, setType] = useState<MarkerType>(allowed ? currentType : 'all')
  const [searchText, setSearchText] = useState('')
  const query = searchText.trim().toLowerCase()
  const matchesQuery = (key: string) =>
    query.length < minSearchLength || [key, subtypeName(key)].some(name => name.toLowerCase().includes(query))
  const groups = Object.entries(markerSubtypeKeys(type))
    .map(([group, keys]) => ({ group, keys: sortByName(keys.filter(matchesQuery)) }))
    .filter(({ keys }) => keys.length > 0)
  const choose = (subtype: string) =>
    close({ subtype, type: type === 'all' ? typeOfSubtype(subtype) : type, isFromAll: type === 'all' })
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
                <KindTile
                  key={key}
                  subtype={key}
                  label={subtypeName(key)}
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
