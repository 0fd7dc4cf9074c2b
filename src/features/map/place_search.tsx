import { ChevronRight, X } from 'lucide-react'
import { type FocusEvent, useEffect, useRef } from 'react'
import type { PlaceSuggestion } from '../../cloud/api_calls/place_search'
import { CloudProvider } from '../../cloud/cloud_provider'
import { useServerData } from '../../cloud/use_server_data'
import { commonTexts } from '../../kernel/common_texts'
import { Feedback } from '../../kernel/feedback'
import { useDependency, useDisposable } from '../../kernel/page_context'
import { type Loadable, useObservableValue } from '../../kernel/state'
import type { MapController } from '../../map_sdk/map_controller'
import text from '../../theme/text.module.css'
import { TextField } from '../../widgets/fields/text_field'
import { Icon } from '../../widgets/icons/icon'
import { Button, IconButton } from '../../widgets/touch/button'
import { Spinner } from '../../widgets/touch/spinner'
import type { EditLocationAnalytics } from './edit_location_analytics'
import { mapTexts as texts } from './map_texts'
import styles from './place_search.module.css'
import { PlaceSearchBloc, type PlaceSearchState } from './place_search_bloc'

const foundZoom = 15
/** A tap on a result takes the focus from the field before it chooses the result. */
const tapMs = 300

interface PlaceSearchProps {
  readonly map: MapController
  readonly reports: Pick<EditLocationAnalytics, 'search'>
  /** Called when the user starts to search, and when they have chosen a place or left the search. */
  readonly onSearching: (isSearching: boolean) => void
}

/** Search field that moves the map to a place, by its name or coordinates. */
export function PlaceSearch({ map, reports, onSearching }: PlaceSearchProps) {
  const bloc = useDisposable(get => new PlaceSearchBloc(get(CloudProvider), () => map.view.cameraState.value.center))
  const typed = useObservableValue(bloc.text)
  const field = useRef<HTMLInputElement>(null)
  useEffect(() => {
    const subscription = bloc.chosenPoints.subscribe(point => {
      field.current?.blur()
      onSearching(false)
      map.view.moveCamera({ point, zoom: foundZoom })
    })
    return () => subscription.unsubscribe()
  }, [bloc, map, onSearching])
  const state = useObservableValue(bloc.state)
  const found = useServerData(state.kind === 'places' ? state.places : undefined)
  const hasReportedNothing = useRef(false)
  useEffect(() => {
    if (state.kind === 'places' && found.status === 'loading') return
    const isNothingFound = found.data?.length === 0
    // Report only once that a search finds nothing, not after each typed letter.
    if (isNothingFound && !hasReportedNothing.current) reports.search('_No Result Found')
    hasReportedNothing.current = isNothingFound
  }, [state, found, reports])
  const clear = () => {
    reports.search('_Clear')
    bloc.type('')
    field.current?.focus()
  }
  const onBlur = ({ currentTarget }: FocusEvent<HTMLElement>) =>
    setTimeout(() => currentTarget.contains(document.activeElement) || onSearching(false), tapMs)
  return (
    <search className={styles.card} onBlur={onBlur}>
      <TextField
        ref={field}
        label={texts.searchPlace}
        value={typed}
        hasHelp={false}
        enterKeyHint="search"
        autoComplete="off"
        onValue={value => bloc.type(value)}
        onFocus={() => {
          reports.search('')
          onSearching(true)
        }}
        end={typed !== '' && <IconButton icon={X} aria-label={texts.clearSearch} onClick={clear} />}
      />
      <Results bloc={bloc} state={state} found={found} />
    </search>
  )
}

interface ResultsProps {
  readonly bloc: PlaceSearchBloc
  readonly state: PlaceSearchState
  /** The places in `state`. */
  readonly found: Loadable<readonly PlaceSuggestion[]>
}

function Results({ bloc, state, found }: ResultsProps) {
  const feedback = useDependency(Feedback)
  const choose = (place: PlaceSuggestion) =>
    bloc.choosePlace(place).catch(() => feedback.showMessage(texts.placeNotFound, { type: 'error' }))
  if (state.kind === 'nothing') return null
  if (state.kind === 'coordinates') {
    const { typed } = state
    if (typed.kind !== 'valid') return <p className={styles.line}>{texts.coordinateHints[typed.kind]}</p>
    return <Place name={texts.goTo(bloc.text.value.trim())} onChoose={() => bloc.chooseCoordinates(typed.point)} />
  }
  if (found.status === 'failed') {
    return (
      <div className={styles.line} role="alert">
        <span>{texts.searchFailed}</span>
        <Button onClick={() => void state.places.reload()}>{commonTexts.actionTryAgain}</Button>
      </div>
    )
  }
  if (!found.data) {
    return (
      <p className={styles.line} role="status">
        <Spinner /> {texts.searching}
      </p>
    )
  }
  if (found.data.length === 0) return <p className={styles.line}>{texts.noResultFound(state.text)}</p>
  return found.data.map(place => (
    <Place key={place.id} name={place.name} where={place.where} onChoose={() => void choose(place)} />
  ))
}

interface PlaceProps {
  readonly name: string
  readonly where?: string
  readonly onChoose: () => void
}

function Place({ name, where, onChoose }: PlaceProps) {
  return (
    <button type="button" className={styles.place} onClick={onChoose}>
      <span>
        <span className={text.bodyLarge}>{name}</span>
        {where && <span className={text.bodyMedium}>{where}</span>}
      </span>
      <Icon of={ChevronRight} />
    </button>
  )
}
