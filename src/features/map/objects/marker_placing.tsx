import { LocateFixed } from 'lucide-react'
import { useState } from 'react'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { canSaveLocation, LocationUseCase } from '../../../domain/location/location_use_case'
import { Feedback } from '../../../kernel/feedback'
import { useDependency } from '../../../kernel/page_context'
import { getTestIdAttributes } from '../../../kernel/test_attributes'
import type { LocationCoordinates } from '../../../models/location_coordinates'
import { Button } from '../../../widgets/touch/button'
import { useRequestUserLocation } from '../use_request_user_location'
import { MapObjectEditingControls } from './map_object_editing_controls'
import { MapObjectEditorBloc } from './map_object_editor_bloc'
import { trackMarkerPlaced } from './marker_events'
import type { MarkerPlacementMethod } from './marker_form_bloc'
import { mapObjectTexts as texts } from './objects_texts'

/** Asks for the location of a new marker. */
export function MarkerPlacingControls() {
  const editor = useDependency(MapObjectEditorBloc)
  const analytics = useDependency(AnalyticsUseCase)
  const stop = () => {
    analytics.track('Map Marker_Create_Cancel')
    editor.close()
  }
  return (
    <MapObjectEditingControls tip={texts.addingMarkerTip} stop={texts.stopPlacing} onStop={stop}>
      <PlaceButtons />
    </MapObjectEditingControls>
  )
}

/** Asks for the new location of a saved marker. */
export function MarkerMovingControls() {
  const editor = useDependency(MapObjectEditorBloc)
  const analytics = useDependency(AnalyticsUseCase)
  const stop = () => {
    analytics.track('Map Marker_Edit_Location_Map_Cancel')
    editor.toggleMoving()
  }
  return (
    <MapObjectEditingControls tip={texts.movingMarkerTip} stop={texts.stopPlacing} onStop={stop}>
      <PlaceButtons />
    </MapObjectEditingControls>
  )
}

/**
 * Buttons for the two ways to place a marker without tapping the map: at the user's location, or by typing coordinates.
 */
function PlaceButtons() {
  const editor = useDependency(MapObjectEditorBloc)
  const analytics = useDependency(AnalyticsUseCase)
  const location = useDependency(LocationUseCase)
  const feedback = useDependency(Feedback)
  const findUser = useRequestUserLocation()
  const [isLocating, setLocating] = useState(false)
  const place = (source: MarkerPlacementMethod, at?: LocationCoordinates) => {
    editor.placeMarker(source, at)
    const { value } = editor.state
    if (value.kind === 'markerForm') trackMarkerPlaced(analytics, value.form)
  }
  const placeHere = async () => {
    const stateBefore = editor.state.value
    const isStillHere = feedback.rememberPlace()
    setLocating(true)
    const first = await findUser()
    const here = first && (await location.waitForExactLocation(first))
    setLocating(false)
    // Ignores the position if the user has tapped the map or stopped placing the marker in the meantime.
    if (!here || editor.state.value !== stateBefore) return
    if (canSaveLocation(here)) place('mylocation', here)
    else if (isStillHere()) feedback.showMessage(texts.roughLocation, { type: 'error', staticText: true })
  }
  return (
    <>
      <Button
        look="filled"
        icon={LocateFixed}
        isWorking={isLocating}
        onClick={() => void placeHere()}
        {...getTestIdAttributes('marker_my_location')}
      >
        {texts.myLocation}
      </Button>
      <Button onClick={() => place('coordinate')} {...getTestIdAttributes('marker_coordinates')}>
        {texts.coordinates}
      </Button>
    </>
  )
}
