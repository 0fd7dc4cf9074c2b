/*
 * Lets the user pick categories and a period, and passes them to the map as a filter.
 * `MapObjectsFilterBloc` holds the selection while the page is open; `Days` and `Group` read it
 * from there and send each change back to it. The map's filter stays untouched until `apply` runs,
 * either when the user leaves or when they choose an object from the list page. The helpers at the
 * end turn category IDs from the server into names and icons.
 */
import { ChevronDown, EllipsisVertical } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useServerData } from '../../../cloud/use_server_data'
import { useFeatureFlag } from '../../../diagnostics/feature_flags/use_feature_flag'
import { useDisposable, usePageLeaveGuard, useRouter } from '../../../kernel/page_context'
import type { PageProps } from '../../../kernel/route'
import { useObservableValue } from '../../../kernel/state'
import { getTestIdAttributes } from '../../../kernel/test_attributes'
import {
  type CategoryNode,
  getMapObjectCategoryGroups,
  getMapObjectCategoryIconName,
  isMapShapeCategory,
  type MapObjectCategoryGroup,
} from '../../../models/map_objects/map_object_categories'
import { parseMarkerKind, serializeMarkerSubtype } from '../../../models/map_objects/marker_types'
import text from '../../../theme/text.module.css'
import { decapitalize } from '../../../utils/text'
import { CheckboxRow } from '../../../widgets/fields/radio_and_checkbox_rows'
import { ModeBanner } from '../../../widgets/frames/demo_mode_banner'
import { Menu, MenuItem } from '../../../widgets/frames/menu'
import { PageFrame } from '../../../widgets/frames/page_frame'
import { createTryAgainAction, PlaceholderWidget } from '../../../widgets/states/placeholders_and_shimmering_skeletons'
import { RowsSkeleton } from '../../../widgets/states/rows_skeleton'
import { Button, IconButton } from '../../../widgets/touch/button'
import { mapObjectCategoryGlyphs } from './category_glyphs'
import { MapObjectCategoriesUseCase } from './data/map_object_categories_use_case'
import { MapObjectsUseCase } from './data/map_objects_use_case'
import { type DateTimePickerAnalyticsAction, DateTimePickerRows } from './date_time_rows'
import { MapObjectsFilterBloc } from './map_objects_filter_bloc'
import { mapShapeTexts } from './map_shape_texts'
import { markerGlyphs } from './marker_glyphs'
import { SvgPathIcon } from './marker_icons'
import { type MapObjectToShowOrCreate, mapObjectListRoute } from './object_routes'
import styles from './objects_filter.module.css'
import { mapObjectsFilterTexts as texts } from './objects_filter_texts'
import { mapObjectTexts } from './objects_texts'
import { useMapObjectsFilterAnalytics } from './use_map_objects_filter_analytics'

/** Selects which markers, lines and areas the map shows. The selection is applied when the page closes. */
export default function MapObjectsFilterPage({ close }: PageProps<void, MapObjectToShowOrCreate>) {
  const bloc = useDisposable(get => new MapObjectsFilterBloc(get(MapObjectsUseCase), get(MapObjectCategoriesUseCase)))
  // The page content depends on the root and not on the request, because a cached category tree
  // can be shown before the request has finished. The status matters only while there is no root:
  // a failed update doesn't replace categories that are already visible.
  const { root } = useObservableValue(bloc.state)
  const { status } = useServerData(bloc.request)
  const [hasMarkers, hasTools] = [useFeatureFlag('mapMarkers'), useFeatureFlag('mapTools')]
  const router = useRouter()
  const track = useMapObjectsFilterAnalytics()
  useEffect(() => track(), [track])
  // Returning true lets the user leave. The filter has been applied by then, so the map gets the
  // new selection.
  usePageLeaveGuard(() => {
    bloc.apply()
    track('_Back')
    return true
  })

  // The list gets the selection as it stands on this page, which the map doesn't have yet. Without
  // a choice, the user is back here and nothing is applied. With a choice, the filter is applied
  // before closing, and the choice is passed on to the page that opened this one.
  const openList = async () => {
    track('_Your Map Object')
    const choice = await router.push(mapObjectListRoute, { filter: bloc.filter })
    if (!choice) return track('_Your Map Object_Back')
    bloc.apply()
    close(choice)
  }
  // Covers the whole category tree, including groups that a feature flag hides on this page. It
  // also switches the date limit off.
  const chooseAll = (isOn: boolean) => {
    bloc.chooseAll(isOn)
    track(isOn ? '_More_Select All' : '_More_Deselect All')
  }
  // Shape categories and marker categories are governed by separate flags, so either sort of group
  // can be missing from the page.
  const isOffered = ({ node }: MapObjectCategoryGroup) => (isMapShapeCategory(node.id) ? hasTools : hasMarkers)
  return (
    <PageFrame
      title={texts.title}
      banner={<ModeBanner />}
      actions={
        root && (
          <Menu
            onOpen={() => track('_More')}
            button={
              <IconButton icon={EllipsisVertical} aria-label={texts.more} {...getTestIdAttributes('map_filter_more')} />
            }
          >
            <MenuItem label={texts.selectAll} onChoose={() => chooseAll(true)} />
            <MenuItem label={texts.selectNone} onChoose={() => chooseAll(false)} />
          </Menu>
        )
      }
      bottom={
        <Button onClick={() => void openList()} {...getTestIdAttributes('map_filter_list')}>
          {texts.viewAll}
        </Button>
      }
    >
      {root ? (
        <>
          <Days bloc={bloc} />
          {getMapObjectCategoryGroups(root)
            .filter(isOffered)
            .map(group => (
              <Group key={group.node.id} bloc={bloc} group={group} />
            ))}
        </>
      ) : status === 'failed' ? (
        <PlaceholderWidget title={texts.failed} action={createTryAgainAction(() => void bloc.request.reload())} />
      ) : (
        <RowsSkeleton />
      )}
    </PageFrame>
  )
}

interface BlocProps {
  readonly bloc: MapObjectsFilterBloc
}

/**
 * The period section. It shows the dates from the bloc even if they don't limit the filter yet: an
 * end counts once the user has changed it, or if the map's filter already had it.
 */
function Days({ bloc }: BlocProps) {
  const { hasDates, from, to } = useObservableValue(bloc.state)
  const track = useMapObjectsFilterAnalytics()
  // Passes `hasDates` alone, so ticking the box doesn't mark either end as chosen. The event is
  // skipped while the period is reversed. Comparing the strings works because the local times
  // share one fixed-width format, from year down to minute: "2024-05-01T06:30" sorts before
  // "2024-05-01T18:00".
  const toggle = (hasDates: boolean) => {
    bloc.setDates({ hasDates })
    if (from <= to) track('_By Date')
  }
  // Returns the step handler for one end of the period. Confirming the time of the start reports
  // "_By Date_From Time_Ok". Steps other than "Ok" and "Cancel" aren't reported.
  const report = (end: 'From' | 'To') => (part: 'Date' | 'Time', step: DateTimePickerAnalyticsAction) => {
    if (step === 'Ok' || step === 'Cancel') track(`_By Date_${end} ${part}_${step}`)
  }
  return (
    <section>
      <CheckboxRow label={texts.byDate} isStrong isOn={hasDates} onChange={toggle} />
      {hasDates && (
        <div className={styles.days}>
          <DateTimePickerRows
            label={texts.from}
            value={from}
            onChange={from => bloc.setDates({ from })}
            onStep={report('From')}
          />
          <DateTimePickerRows
            label={texts.to}
            value={to}
            onChange={to => bloc.setDates({ to })}
            onStep={report('To')}
          />
          {from > to && (
            <p className={`${styles.fault} ${text.bodyMedium}`} role="alert">
              {texts.wrongDates}
            </p>
          )}
        </div>
      )}
    </section>
  )
}

/** A group of categories, which can be selected all at once or one by one. */
function Group({ bloc, group: { node, leaves } }: BlocProps & { readonly group: MapObjectCategoryGroup }) {
  // Selects just the chosen IDs, since the group doesn't use the rest of the state, such as the
  // dates.
  const chosen = useObservableValue(bloc.state, state => state.chosen)
  const [isOpen, setOpen] = useState(false)
  const track = useMapObjectsFilterAnalytics()
  const name = nameOf(node)
  // Derived on each render instead of being stored, so the group's checkbox can't disagree with
  // the categories below it.
  const count = leaves.filter(({ id }) => chosen.has(id)).length
  // Ignores the value that the checkbox passes and decides by the count. With 2 of 5 selected, a
  // tap selects all 5; with 5 of 5, it deselects them. A partly selected group is therefore
  // completed first, not cleared.
  const chooseGroup = () => {
    const isOn = count < leaves.length
    bloc.choose(leaves, isOn)
    // Analytics gets the server's name of the category, not the displayed one, so the value
    // doesn't depend on this app's texts. Deselecting isn't reported.
    if (isOn) track('_Markers Selection', { 'Marker Category': node.name })
  }
  // The bloc takes a list, so a single category goes through the same method as a whole group.
  const chooseKind = (leaf: CategoryNode, isOn: boolean) => {
    bloc.choose([leaf], isOn)
    if (isOn) {
      track('_Markers Sub Type Selection', { 'Marker Category': node.name, 'Marker Subcategory': leaf.name })
    }
  }
  return (
    <section>
      <div className={styles.group}>
        <IconButton
          icon={ChevronDown}
          aria-label={texts.showKinds(name)}
          aria-expanded={isOpen}
          onClick={() => setOpen(!isOpen)}
        />
        <CheckboxRow
          label={name}
          second={texts.chosenOf(count, leaves.length)}
          isStrong
          isOn={count === leaves.length}
          isPartlySelected={count > 0 && count < leaves.length}
          testId={getTestIdAttributes('map_filter_group', { value: node.id })['data-testid']}
          onChange={chooseGroup}
        />
      </div>
      {isOpen && (
        <div className={styles.kinds}>
          {leaves.map(leaf => (
            <CheckboxRow
              key={leaf.id}
              label={nameOf(leaf)}
              lead={<SvgPathIcon path={glyphOf(leaf)} size={28} />}
              isOn={chosen.has(leaf.id)}
              onChange={isOn => chooseKind(leaf, isOn)}
            />
          ))}
        </div>
      )}
    </section>
  )
}

/**
 * Typed with plain string keys because the IDs come from the server and may not be among the known
 * ones. A lookup can therefore give undefined, which `nameOf` handles.
 */
const groupNames: Readonly<Record<string, string>> = texts.groups
/**
 * Marker and shape subtypes share one table, so `nameOf` needs a single lookup. If both had the
 * same key, the shape's name would win.
 */
const subtypeNames: Readonly<Record<string, string>> = { ...mapObjectTexts.subtypes, ...mapShapeTexts.subtypes }

/** Returns a category's name as in the marker form, or the server's name if this app doesn't know the category. */
function nameOf({ id, name, children }: CategoryNode): string {
  // A category with subcategories is a group, and its name is looked up by the full ID.
  if (children.length > 0) return groupNames[id] ?? name
  // For shapes, the subtype is the last part of the ID between underscores, so an ID ending in
  // "_Foo" gives "Foo" before its case is adjusted. Marker IDs go through the same parser as a
  // marker's own category.
  const subtype = isMapShapeCategory(id) ? decapitalize(id.split('_').at(-1) ?? '') : parseMarkerKind(id).subtype
  // Checks a parsed marker subtype by serializing it again and comparing it with the end of the
  // ID, ignoring case. If they differ, the parsed subtype doesn't stand for this category, and its
  // name would be misleading. Shapes skip this check, because their subtype is cut straight from
  // the ID; an unknown one is simply not found in the table.
  const isKnown =
    isMapShapeCategory(id) || serializeMarkerSubtype(subtype).toLowerCase() === id.split('_').at(-1)?.toLowerCase()
  return (isKnown ? subtypeNames[subtype] : undefined) ?? name
}

/**
 * Tries the marker icons first, then the category icons, then the general marker icon. The empty
 * string at the end keeps the result a string, as the icon's path requires.
 */
function glyphOf(kind: CategoryNode): string {
  const picture = getMapObjectCategoryIconName(kind)
  return markerGlyphs[picture] ?? mapObjectCategoryGlyphs[picture] ?? markerGlyphs.other ?? ''
}
