/*
 * Shows an opened line or area, and switches to its soils when the editor state contains a soils
 * bloc. `MapShapeSheet` picks the loaded details or, until they arrive, the object that the editor
 * already had, and hands the result to `ToolDetails`. Editing goes to the editor, while an object
 * shared by someone else is saved as a copy instead. Going back from the soils takes one step at a
 * time through `goBack`.
 */
import { Share2 } from 'lucide-react'
import { useServerData } from '../../../cloud/use_server_data'
import { Feedback } from '../../../kernel/feedback'
import { useDependency } from '../../../kernel/page_context'
import type { Loadable } from '../../../kernel/state'
import { getTestIdAttributes } from '../../../kernel/test_attributes'
import { getMapShapeKind, getMapShapeSubtype, type MapShape } from '../../../models/map_objects/map_shape'
import { measurementUnit } from '../../../storage/display_preferences'
import { useStoredPreference } from '../../../storage/preference_store'
import { formatMapObjectDateTime } from '../../../utils/date_formats'
import { NoticeDialog } from '../../../widgets/frames/confirmation_dialog'
import { Button, IconButton } from '../../../widgets/touch/button'
import { openExternalLink } from '../../../widgets/touch/open_external_link'
import { MapObjectEditorBloc, type MapObjectEditorState } from './map_object_editor_bloc'
import { formatMapShapeSize, getMapShapeAcres } from './map_shape_sizes'
import { mapShapeTexts as texts } from './map_shape_texts'
import { getTimeWithoutSeconds } from './marker_draft'
import { getDrivingDirectionsUrl } from './marker_sheet'
import { LabeledValueRow, MapObjectLoadErrorMessage, MapObjectSheetFrame, MapObjectSheetTitle } from './object_sheet'
import { mapObjectTexts } from './objects_texts'
import type { MapAreaSoilsBloc } from './soils_bloc'
import { SaveSoilAreaButton, SoilPropertiesView, SoilsView } from './soils_view'
import { useMapShapeAnalytics } from './use_map_shape_analytics'
import { useSaveSharedMapObjectCopy } from './use_save_shared_map_object_copy'
import { useShareMapObject } from './use_share_map_object'

/**
 * Narrows the editor state to the one with an opened object, so `shared`, `soils` and `details`
 * can be read without checking the kind again.
 */
type OpenTool = Extract<MapObjectEditorState, { kind: 'tool' }>

/** The server has no soil data for areas of this size or larger. */
const maxSoilAcres = 64_000

/** Shows the details of a line or an area, with buttons to edit it, share it and see its soils. */
export function MapShapeSheet({ opened }: { readonly opened: OpenTool }) {
  const { object, shared, soils } = opened
  const details = useServerData(opened.details)
  // Lets the sheet show a name and size at once. The edit button stays disabled until
  // `details.data` exists, so neither the form nor a copy starts from the preliminary object.
  const tool = details.data ?? object
  const editor = useDependency(MapObjectEditorBloc)
  const trackTool = useMapShapeAnalytics()
  const saveCopy = useSaveSharedMapObjectCopy()
  const feedback = useDependency(Feedback)
  // The shape is a list of point lists, and this is the first point of the first list. An empty
  // shape gives undefined, which hides the directions button.
  const [first] = tool.shape[0] ?? []
  // An unknown kind counts as a line, matching the fallback to `line` in `ToolDetails`.
  const isLine = getMapShapeKind(tool) !== 'area'
  // The same button edits an own object or saves a shared one. Only lines are reported, as the
  // event names are about lines.
  const edit = () => {
    if (isLine) trackTool('Map Tools_View Line_Edit', tool)
    if (shared) void saveCopy({ ownerId: shared.ownerId, tool }, shared.isDuplicate)
    else editor.editTool(tool)
  }
  // Leads to the start of the line, not to its nearest point or its end.
  const openDirections = () => {
    trackTool('Map Tools_View Line_Directions', tool)
    if (first) void openExternalLink(feedback, getDrivingDirectionsUrl(first))
  }
  // With the soils open, only `back` moves through them step by step. Other ways of closing end
  // the whole sheet at once.
  return (
    <MapObjectSheetFrame
      label={tool.name}
      onClose={how => (how === 'back' && soils ? goBack(soils, editor) : editor.close())}
      footer={
        soils ? (
          <SaveSoilAreaButton bloc={soils} />
        ) : (
          <>
            <Button
              look="filled"
              disabled={details.data === undefined}
              onClick={edit}
              {...getTestIdAttributes('map_tool_edit')}
            >
              {shared ? mapObjectTexts.save : mapObjectTexts.edit}
            </Button>
            {isLine && first && <Button onClick={openDirections}>{mapObjectTexts.directions}</Button>}
          </>
        )
      }
    >
      {() =>
        soils ? (
          <SoilsView bloc={soils} onBack={() => goBack(soils, editor)} />
        ) : (
          <ToolDetails details={details} isShared={shared !== undefined} tool={tool} />
        )
      }
    </MapObjectSheetFrame>
  )
}

/**
 * Goes from a chosen soil to the soils view, and from there to the details of the area. Checking
 * `chosen` first is what keeps the second step from being skipped to.
 */
function goBack(soils: MapAreaSoilsBloc, editor: MapObjectEditorBloc): void {
  if (soils.state.value.chosen) soils.choose(undefined)
  else editor.closeSoils()
}

/** Text colors for lines and areas. The colors that they have on the map wouldn't be readable on a sheet. */
const kindColors = { line: '#ffc977', area: '#b477ff' }

interface ToolDetailsProps {
  /**
   * Passed along with `tool` because the error message needs the loading state, which `tool` no
   * longer shows once it has fallen back to the preliminary object.
   */
  readonly details: Loadable<MapShape>
  readonly isShared: boolean
  readonly tool: MapShape
}

function ToolDetails({ details, isShared, tool }: ToolDetailsProps) {
  const editor = useDependency(MapObjectEditorBloc)
  const feedback = useDependency(Feedback)
  const trackTool = useMapShapeAnalytics()
  const share = useShareMapObject()
  const [system] = useStoredPreference(measurementUnit)
  const kind = getMapShapeKind(tool) ?? 'line'
  // Undefined if there is no usable date, and then the date row is left out.
  const observedAt = getTimeWithoutSeconds(tool.advancedInfo?.observedDate)
  const [soil] = tool.soilsList?.soils ?? []
  const isSoil = tool.mapToolCategory === 'soil'
  // An array, so that an absent subtype adds no separator when the parts are joined with " · ".
  // Recorded paths and soil areas show just their kind.
  const subtype = tool.mapToolCategory === 'other' ? [texts.subtypes[getMapShapeSubtype(tool)]] : []
  // Checks the size before opening, so that the user gets an explanation instead of a request that
  // can't succeed.
  const openSoils = () => {
    const acres = getMapShapeAcres(tool.shape)
    // The limit itself is already too large: 63,999.9 acres opens the soils, 64,000 doesn't. The
    // comparison uses the exact size, and rounding is only for the message, where 70,250.6 becomes
    // 70,251.
    if (acres < maxSoilAcres) return editor.openSoils()
    const message = texts.tooLargeText(maxSoilAcres, Math.round(acres))
    void feedback.dialog(NoticeDialog, { title: texts.tooLargeTitle, message })
  }
  return (
    <>
      <MapObjectSheetTitle
        title={tool.name}
        isName
        kind={<span style={{ color: kindColors[kind] }}>{[texts.kinds[kind], ...subtype].join(' · ')}</span>}
      >
        {!isShared && (
          <IconButton
            icon={Share2}
            aria-label={mapObjectTexts.share}
            onClick={() => {
              // Sharing works for areas too, but only lines are reported.
              if (kind === 'line') trackTool('Map Tools_View Line_Share', tool)
              void share(tool.markerId, tool.name)
            }}
          />
        )}
      </MapObjectSheetTitle>
      <MapObjectLoadErrorMessage details={details} />
      <LabeledValueRow
        label={kind === 'area' ? texts.area : texts.length}
        value={formatMapShapeSize(kind, tool.shape, system)}
      />
      <LabeledValueRow label={mapObjectTexts.story} value={tool.advancedInfo?.story} />
      {observedAt && (
        <LabeledValueRow
          label={mapObjectTexts.date}
          value={formatMapObjectDateTime(Temporal.PlainDateTime.from(observedAt))}
        />
      )}
      {isSoil && soil && <SoilPropertiesView soil={soil} isNamed />}
      {kind === 'area' && !isSoil && (
        <Button look="outlined" onClick={openSoils} {...getTestIdAttributes('map_tool_soils')}>
          {texts.soils}
        </Button>
      )}
    </>
  )
}
