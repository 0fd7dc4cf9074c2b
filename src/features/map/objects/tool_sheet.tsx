import { Share2 } from 'lucide-react'
import { Feedback } from '../../../kernel/feedback'
import { useInstance } from '../../../kernel/page_context'
import { testAttributes } from '../../../kernel/test_attributes'
import { kindOfTool, type MapToolModel, subtypeOfTool } from '../../../models/map_objects/map_tool_model'
import { openLink } from '../../../platform/links'
import { useChoice } from '../../../storage/choices'
import { measurementUnit } from '../../../storage/view_choices'
import { formatObservedTime } from '../../../utils/date_formats'
import { NoticeDialog } from '../../../widgets/frames/confirmation_dialog'
import { Button, IconButton } from '../../../widgets/touch/button'
import { type MapWork, MapWorkBloc } from './map_work_bloc'
import { withoutSeconds } from './marker_draft'
import { directionsUrl } from './marker_sheet'
import { DetailsErrorMessage, LabeledValue, ObjectSheet, SheetTitle } from './object_sheet'
import { objectsTexts } from './objects_texts'
import type { SoilsBloc } from './soils_bloc'
import { SoilProperties, SoilsFooter, SoilsView } from './soils_view'
import { acresOf, sizeText } from './tool_sizes'
import { toolTexts as texts } from './tool_texts'
import { useCopySharedObject } from './use_copy_shared_object'
import { useShareObject } from './use_share_object'
import { useTrackTool } from './use_track_tool'

type OpenTool = Extract<MapWork, { kind: 'tool' }>

/** The server has no soil data for areas of this size or larger. */
const maxSoilAcres = 64_000

/** Shows the details of a line or an area, with buttons to edit it, share it and see its soils. */
export function ToolSheet({ opened }: { readonly opened: OpenTool }) {
  const { object, details, shared, soils } = opened
  const tool = details.data ?? object
  const work = useInstance(MapWorkBloc)
  const trackTool = useTrackTool()
  const takeOver = useCopySharedObject()
  const [first] = tool.shape[0] ?? []
  const isLine = kindOfTool(tool) !== 'area'
  const edit = () => {
    if (isLine) trackTool('Map Tools_View Line_Edit', tool)
    if (shared) void takeOver({ ownerId: shared.ownerId, tool }, shared.isDuplicate)
    else work.editTool(tool)
  }
  const openDirections = () => {
    trackTool('Map Tools_View Line_Directions', tool)
    if (first) openLink(directionsUrl(first))
  }
  return (
    <ObjectSheet
      label={tool.name}
      onClose={how => (how === 'back' && soils ? goBack(soils, work) : work.close())}
      footer={
        soils ? (
          <SoilsFooter bloc={soils} />
        ) : (
          <>
            <Button
              look="filled"
              disabled={details.data === undefined}
              onClick={edit}
              {...testAttributes('map_tool_edit')}
            >
              {shared ? objectsTexts.save : objectsTexts.edit}
            </Button>
            {isLine && first && <Button onClick={openDirections}>{objectsTexts.directions}</Button>}
          </>
        )
      }
    >
      {() =>
        soils ? (
          <SoilsView bloc={soils} onClose={() => work.closeSoils()} />
        ) : (
          <ToolDetails opened={opened} tool={tool} />
        )
      }
    </ObjectSheet>
  )
}

function goBack(soils: SoilsBloc, work: MapWorkBloc): void {
  if (soils.state.value.chosen) soils.choose(undefined)
  else work.closeSoils()
}

/** Text colors for lines and areas. The colors that they have on the map wouldn't be readable on a sheet. */
const kindColors = { line: '#ffc977', area: '#b477ff' }

interface DetailsProps {
  readonly opened: OpenTool
  readonly tool: MapToolModel
}

function ToolDetails({ opened: { details, shared }, tool }: DetailsProps) {
  const work = useInstance(MapWorkBloc)
  const feedback = useInstance(Feedback)
  const trackTool = useTrackTool()
  const share = useShareObject()
  const [system] = useChoice(measurementUnit)
  const kind = kindOfTool(tool) ?? 'line'
  const observedAt = withoutSeconds(tool.advancedInfo?.observedDate)
  const [soil] = tool.soilsList?.soils ?? []
  const isSoil = tool.mapToolCategory === 'soil'
  const subtype = tool.mapToolCategory === 'other' ? [texts.subtypes[subtypeOfTool(tool)]] : []
  const openSoils = () => {
    const acres = acresOf(tool.shape)
    if (acres < maxSoilAcres) return work.openSoils()
    const message = texts.tooLargeText(Math.round(acres).toLocaleString('en-US'))
    void feedback.dialog(NoticeDialog, { title: texts.tooLargeTitle, message })
  }
  return (
    <>
      <SheetTitle
        title={tool.name}
        isName
        kind={<span style={{ color: kindColors[kind] }}>{[texts.kinds[kind], ...subtype].join(' · ')}</span>}
      >
        {!shared && (
          <IconButton
            icon={Share2}
            aria-label={objectsTexts.share}
            onClick={() => {
              if (kind === 'line') trackTool('Map Tools_View Line_Share', tool)
              void share(tool.markerId, tool.name)
            }}
          />
        )}
      </SheetTitle>
      <DetailsErrorMessage details={details} />
      <LabeledValue label={kind === 'area' ? texts.area : texts.length} value={sizeText(kind, tool.shape, system)} />
      <LabeledValue label={objectsTexts.story} value={tool.advancedInfo?.story} />
      {observedAt && (
        <LabeledValue label={objectsTexts.date} value={formatObservedTime(Temporal.PlainDateTime.from(observedAt))} />
      )}
      {isSoil && soil && <SoilProperties soil={soil} isNamed />}
      {kind === 'area' && !isSoil && (
        <Button look="outlined" onClick={openSoils} {...testAttributes('map_tool_soils')}>
          {texts.soils}
        </Button>
      )}
    </>
  )
}
