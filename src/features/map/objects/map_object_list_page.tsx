/*
 * Lets the user browse the map objects that match a filter, split into tabs, and hands the chosen
 * one back to the page that opened this one. The list starts with the objects that are already
 * stored and is then replaced by the result of a load. Both pass through one loadable value, from
 * which each tab picks its own part. Rows and empty states end the page through `close`: with a
 * marker, a shape or a kind to create, or with nothing, which leaves the choice to the caller.
 * Feature flags decide which tabs exist.
 */
import { MapPin, Spline, VectorSquare } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import type { MarkersAndMapShapes } from '../../../cloud/api_calls/map_markers_lines_and_areas'
import { useAsyncData } from '../../../cloud/use_async_data'
import { useFeatureFlag } from '../../../diagnostics/feature_flags/use_feature_flag'
import { AppFailure } from '../../../kernel/failure'
import { useDependency } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import type { Loadable } from '../../../kernel/state'
import { getTestIdAttributes } from '../../../kernel/test_attributes'
import { allMapObjectsFilter } from '../../../models/map_objects/map_object_categories'
import {
  getMapShapeColors,
  getMapShapeKind,
  getMapShapeSubtype,
  type MapShape,
  type MapShapeKind,
} from '../../../models/map_objects/map_shape'
import { getMarkerCoordinates, type MarkerModel } from '../../../models/map_objects/marker_model'
import { parseMarkerKind } from '../../../models/map_objects/marker_types'
import { isDeepEqual } from '../../../utils/is_deep_equal'
import { ModeBanner } from '../../../widgets/frames/demo_mode_banner'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { PageTabs } from '../../../widgets/frames/page_tabs'
import { VirtualList } from '../../../widgets/frames/virtual_list'
import { SettingRow } from '../../../widgets/setting_rows/setting_row'
import { LoadableRowsView } from '../../../widgets/states/loadable_rows_view'
import { MapObjectsUseCase } from './data/map_objects_use_case'
import { mapShapeTexts } from './map_shape_texts'
import { MarkerMapPinIcon } from './marker_icons'
import type { MapObjectListArgs, MapObjectToShowOrCreate } from './object_routes'
import { mapObjectsFilterTexts as texts } from './objects_filter_texts'
import { getMarkerKindName } from './objects_texts'
import { ColorSwatch } from './soils_view'
import { formatCoordinates } from './use_copy_coordinates'
import { useMapObjectsFilterAnalytics } from './use_map_objects_filter_analytics'

type Tab = 'marker' | 'line' | 'area'

const icons = { marker: MapPin, line: Spline, area: VectorSquare }
/**
 * Last part of the analytics event for each tab. These names differ from the tab keys: opening the
 * area tab reports "_Your Map Object_Shapes".
 */
const events = { marker: 'Markers', line: 'Lines', area: 'Shapes' }

/** Lists the markers, lines and areas that match a filter. When the user chooses one, the map shows it. */
export default function MapObjectListPage({
  argument: { filter },
  close,
}: PageProps<MapObjectListArgs, MapObjectToShowOrCreate>) {
  const objects = useDependency(MapObjectsUseCase)
  const [hasMarkers, hasTools] = [useFeatureFlag('mapMarkers'), useFeatureFlag('mapTools')]
  const track = useMapObjectsFilterAnalytics()
  // The initializer runs once per mount, so the starting rows and the fallback after a refused
  // load are the same snapshot, whatever the store does later.
  const [stored] = useState(() => objects.storedMatching(filter))
  const [result, reload] = useAsyncData(
    async signal => {
      // Errors thrown again here reach the result as a failure, which offers a retry. The one code
      // that is caught turns into a normal result instead.
      try {
        return await objects.loadMatching(filter, signal)
      } catch (error) {
        // The server refuses the objects of users without devices. Trying again wouldn't help.
        if (AppFailure.from(error).code !== 'NotAllowedForUserSubscription') throw error
        // With nothing stored, the lists are empty rather than undefined, so the tabs show their
        // empty state and not a failure.
        return stored ?? { markers: [], mapTools: [] }
      }
    },
    { initial: stored },
  )

  // Markers depend on one flag, lines and areas on the other. With only `mapTools` on, the tabs
  // are line and area, and the page starts on line. With both off, there are no tabs, and the
  // fallback below merely gives the state a valid value.
  const tabs = (['marker', 'line', 'area'] as const).filter(tab => (tab === 'marker' ? hasMarkers : hasTools))
  const [shown, setShown] = useState<Tab>(tabs[0] ?? 'marker')
  const show = (tab: Tab) => {
    setShown(tab)
    track(`_Your Map Object_${events[tab]}`)
  }
  // Builds one tab. `pick` narrows the loaded objects to those of the tab, and `row` renders one
  // of them. Shapes carry a `markerId` too, so one key function serves all three tabs. If the
  // filter is the one for all objects, an empty tab means the user has none, and its button closes
  // the page with a request to create one. Under a narrower filter, objects may merely be hidden,
  // so the button closes the page without a choice.
  const rows = <T extends { readonly markerId: string }>(
    tab: Tab,
    pick: (all: MarkersAndMapShapes) => readonly T[],
    row: (object: T) => ReactNode,
  ) => ({
    key: tab,
    title: texts.tabs[tab],
    content: (
      <LoadableRowsView
        value={mapLoadable(result, pick)}
        failed={texts.listFailed}
        image={icons[tab]}
        onRetry={() => void reload()}
        empty={
          isDeepEqual(filter, allMapObjectsFilter)
            ? {
                ...texts.none[tab],
                action: { label: texts.none[tab].label, onTap: () => close({ kind: 'new', object: tab }) },
              }
            : { ...texts.hidden, action: { label: texts.hidden.label, onTap: () => close() } }
        }
      >
        {all => (
          <VirtualList all={all} keyOf={({ markerId }) => markerId}>
            {row}
          </VirtualList>
        )}
      </LoadableRowsView>
    ),
  })
  // Returns a `pick` function for `rows`. Lines and areas arrive together in `mapTools`, so each
  // of the two tabs filters the same list by kind.
  const toolsOf = (kind: MapShapeKind) => (all: MarkersAndMapShapes) =>
    all.mapTools.filter(tool => getMapShapeKind(tool) === kind)
  const toolRow = (tool: MapShape) => <ToolRow tool={tool} onOpen={() => close({ kind: 'tool', tool })} />
  // Functions rather than finished tabs, so that the content of a tab is built only if the flags
  // let it through.
  const contents = {
    marker: () =>
      rows(
        'marker',
        ({ markers }) => markers,
        marker => <MarkerRow marker={marker} onOpen={() => close({ kind: 'marker', marker })} />,
      ),
    line: () => rows('line', toolsOf('line'), toolRow),
    area: () => rows('area', toolsOf('area'), toolRow),
  }
  return (
    <PageFrame title={texts.listTitle} banner={<ModeBanner />} content="fills">
      <PageTabs tabs={tabs.map(tab => contents[tab]())} shown={shown} onShow={show} />
    </PageFrame>
  )
}

/**
 * Applies `pick` to the data and leaves the other fields of the loadable as they are. Missing data
 * stays undefined, so it isn't mistaken for an empty list. An empty list does go through `pick`,
 * because arrays are truthy.
 */
const mapLoadable = <T,>(
  { data, ...rest }: Loadable<MarkersAndMapShapes>,
  pick: (all: MarkersAndMapShapes) => readonly T[],
) => ({ ...rest, data: data && pick(data) }) as Loadable<readonly T[]>

function MarkerRow({ marker, onOpen }: { readonly marker: MarkerModel; readonly onOpen: () => void }) {
  // The category holds the marker's kind in serialized form. The parsed subtype is passed to the
  // icon after the spread, so it wins over a property of the same name on the marker.
  const { subtype } = parseMarkerKind(marker.category)
  return (
    <SettingRow
      name={marker.name}
      hint={`${getMarkerKindName(subtype)} · ${formatCoordinates(getMarkerCoordinates(marker))}`}
      lead={<MarkerMapPinIcon {...marker} subtype={subtype} />}
      testId={getTestIdAttributes('map_object', { value: marker.name })['data-testid']}
      onOpen={onOpen}
    />
  )
}

function ToolRow({ tool, onOpen }: { readonly tool: MapShape; readonly onOpen: () => void }) {
  // `shape` is a list of point lists, and the row shows the first point of the first list. If
  // there are no lists, or the first one is empty, `first` is undefined and the hint consists of
  // the subtype alone, without a separator.
  const [first] = tool.shape[0] ?? []
  const subtype = mapShapeTexts.subtypes[getMapShapeSubtype(tool)]
  return (
    <SettingRow
      name={tool.name}
      hint={first ? `${subtype} · ${formatCoordinates(first)}` : subtype}
      lead={<ColorSwatch color={getMapShapeColors(tool).color} kind={getMapShapeKind(tool) ?? 'line'} />}
      testId={getTestIdAttributes('map_object', { value: tool.name })['data-testid']}
      onOpen={onOpen}
    />
  )
}
