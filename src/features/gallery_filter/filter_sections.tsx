/*
 * Builds the rows of the filter page and translates between the filter model and the generic row
 * widgets. The rows hold no copy of the filter: each reads its fields from the `filter` prop and
 * reports a change as a spread copy with only its own fields replaced. The page must therefore
 * pass the new filter back down before the next change, or that change would start from old
 * values. Choice rows work with ids or plain values, range rows with stored units, and switches
 * with a field name. What counts as no restriction comes from `unrestrictedGalleryFilter`, except
 * for cameras, groups and tags, where it's an empty list.
 */
import {
  Activity,
  ArrowDown,
  Compass,
  Gauge,
  Group,
  Heart,
  LayoutGrid,
  Moon,
  MoveRight,
  Pointer,
  ScanSearch,
  Tag,
  Thermometer,
  TrendingDown,
  TrendingUp,
  Video,
  Wind,
} from 'lucide-react'
import type { ReactNode } from 'react'
import { useServerData } from '../../cloud/use_server_data'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { Gatekeeper } from '../../diagnostics/feature_flags/gatekeeper'
import { CamerasBloc } from '../../domain/devices/cameras_bloc'
import { CamerasGroupUseCase } from '../../domain/devices/cameras_group_use_case'
import { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import { TagsUseCase } from '../../domain/gallery/tags_use_case'
import { useDependency, useRouter } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import type { Filters } from '../../models/gallery/available_filters'
import { type FilterModel, unrestrictedGalleryFilter } from '../../models/gallery/filter_model'
import { MoonPhase } from '../../models/gallery/gallery_item_model'
import { ImageDirection } from '../../models/gallery/photo_compass_direction'
import { getTagLabelAndColors } from '../../models/gallery/recognized_animals_and_boxes'
import { weatherValueTexts } from '../../models/gallery/weather_texts'
import { type WindDirection, windDirectionValues } from '../../models/gallery/wind_direction'
import { compassDirectionTexts } from '../../models/gallery/wind_direction_texts'
import { measurementUnit } from '../../storage/display_preferences'
import { useStoredPreference } from '../../storage/preference_store'
import { PressureFormatter, TemperatureFormatter, WindFormatter } from '../../utils/units'
import { CheckboxRow } from '../../widgets/fields/radio_and_checkbox_rows'
import { getWindArrowDegrees } from '../../widgets/filters/active_filter_conditions'
import {
  type FilterSource,
  formatFilterValuesForAnalytics,
  getMultiValueFilterAnalyticsProperties,
  getTagFilterAnalyticsProperties,
  trackFilterRowInteraction,
  trackFilterSwitchToggle,
} from '../../widgets/filters/filter_analytics'
import { ChoiceChip } from '../../widgets/filters/filter_chip'
import { moonIcons } from '../../widgets/icons/battery_and_moon_icons'
import { Icon, type IconComponent } from '../../widgets/icons/icon'
import { FourKMediaIcon, HdMediaIcon } from '../../widgets/icons/media_and_sky_icons'
import { SettingRow } from '../../widgets/setting_rows/setting_row'
import { tagFilterRoute } from '../tags/tags_routes'
import {
  MultipleChoiceFilter,
  QuickFilterChips,
  QuickFilterChipsSkeleton,
  SelectedFilterOptionsSummary,
} from './filter_rows'
import { galleryFilterTexts as texts } from './gallery_filter_texts'
import { RangeFilterWidget } from './range_filter'
import { DateTimePickerWidget, TimeOfTheDayPickerWidget } from './time_filters'
import { useFilterOptions } from './use_filter_options'

interface FilterSectionsProps {
  /**
   * Only membership counts. The order of this list has no effect on the order of the rows.
   */
  readonly kinds: readonly Filters[]
  readonly filter: FilterModel
  readonly source: FilterSource
  readonly creationDate?: Temporal.PlainDate | undefined
  readonly onChange: (filter: FilterModel) => void
}

/**
 * What a single row needs. `FilterSections` passes these props on unchanged to the rows.
 */
type SectionProps = Omit<FilterSectionsProps, 'kinds'>

/**
 * Rows to filter the gallery, for example by camera or date. `kinds` determines which rows are shown. Each change
 * calls `onChange` with a new filter.
 */
export function FilterSections({ kinds, ...props }: FilterSectionsProps) {
  const gatekeeper = useDependency(Gatekeeper)
  // Reads the flag through the observable `flags`, so that the row for detected animals can appear
  // or vanish when the flags change while the page is open.
  const areAnimalsFound = useObservableValue(gatekeeper.flags, () => gatekeeper.isRegionFeatureOn('animal_recognition'))
  // The key order here is the order on the page. Creating an element doesn't run its component, so
  // the hooks of rows that aren't in `kinds` never start. `camera` and `notSharedCamera` both edit
  // `filter.cameras`; they differ only in the cameras they offer.
  const sections: Partial<Record<Filters, ReactNode>> = {
    camera: <Cameras {...props} />,
    notSharedCamera: <Cameras {...props} isOwnOnly />,
    group: <Groups {...props} />,
    tags: <Tags {...props} />,
    date: <DateTimePickerWidget {...props} startDate={props.creationDate} />,
    timeOfDay: <TimeOfTheDayPickerWidget {...props} />,
    temperature: <Temperature {...props} />,
    moonPhase: <MoonPhases {...props} />,
    weather: <Weather {...props} />,
    video: <Switch {...props} field="onlyVideo" name={texts.galleryFilterVideo} icon={Video} />,
    favorite: <Switch {...props} field="onlyFavorites" name={texts.filterFavorite} icon={Heart} />,
    hdMedia: <Switch {...props} field="onlyHq" name={texts.filterHq} icon={HdMediaIcon} />,
    fourKMedia: <Switch {...props} field="only4kHqPhotos" name={texts.filter4K} icon={FourKMediaIcon} />,
    onDemand: <Switch {...props} field="onlyOnDemand" name={texts.camerasOnDemand} icon={Pointer} />,
    aiDetection: areAnimalsFound && (
      <Switch {...props} field="detectedObjects" on="nothing" name={texts.galleryFilterAiDetection} icon={ScanSearch} />
    ),
  }
  // `Object.entries` loses the key type, hence the cast. It keeps the insertion order of the keys,
  // so `kinds` of ['video', 'camera'] still shows the cameras first.
  return Object.entries(sections).map(
    ([kind, section]) => kinds.includes(kind as Filters) && <div key={kind}>{section}</div>,
  )
}

/**
 * Converts between the camera objects in the filter and the ids that `MultipleChoiceFilter` needs,
 * since that widget compares options with `includes` and uses them as React keys.
 */
function Cameras({ filter, source, onChange, isOwnOnly = false }: SectionProps & { readonly isOwnOnly?: boolean }) {
  const { cameras } = useFilterOptions()
  const modelsOf = useModelsOf()
  // Until the cameras are loaded, the ones already in the filter serve as options, so an existing
  // selection stays visible. With `isOwnOnly`, foreign cameras are left out in both cases.
  const offered = (cameras ?? filter.cameras).filter(camera => !isOwnOnly || !camera.isForeign)
  // The filter's own cameras are searched too, because a selected camera may be missing from the
  // offered ones. Its chosen id would otherwise have no name in the summary.
  const nameOf = (id: string) => [...offered, ...filter.cameras].find(camera => camera.id === id)?.name ?? ''
  const chosen = filter.cameras.map(({ id }) => id)
  // Only a list that isn't loaded leads to the row for missing options. A loaded but empty list
  // goes on to `MultipleChoiceFilter`, which then shows the text for all and can't be opened.
  if (!cameras && offered.length === 0)
    return <MissingFilterOptions name={texts.galleryFilterCamerasTitle} icon={LayoutGrid} />
  // `onChange` picks the objects out of `offered`, so the result follows the offered order: with
  // a, b and c offered, choosing c and a stores a, c. Choosing all three arrives here as an empty
  // list and stores no cameras, which means no restriction.
  return (
    <MultipleChoiceFilter
      row="camera"
      source={source}
      name={texts.galleryFilterCamerasTitle}
      icon={LayoutGrid}
      options={offered.map(({ id }) => id)}
      chosen={chosen}
      textOf={nameOf}
      hasQuickOptions
      analyticsOf={ids => ({ chosen: ids })}
      openingAnalytics={{ 'Camera Model': formatFilterValuesForAnalytics(modelsOf(chosen)) }}
      onChange={chosen => onChange({ ...filter, cameras: offered.filter(({ id }) => chosen.includes(id)) })}
    />
  )
}

/**
 * Works like `Cameras`, but with numeric ids and without chips below the row. Without
 * `analyticsOf`, its save and cancel events carry no chosen values. The opening event lists the
 * models per group, so a group with the models X and Y becomes `[X, Y]`.
 */
function Groups({ filter, source, onChange }: SectionProps) {
  const { groups } = useFilterOptions()
  const modelsOf = useModelsOf()
  const offered = groups ?? filter.groups
  const nameOf = (id: number) => [...offered, ...filter.groups].find(group => group.id === id)?.name ?? ''
  if (!groups && offered.length === 0)
    return <MissingFilterOptions name={texts.galleryFilterGroupsTitle} icon={Group} />
  return (
    <MultipleChoiceFilter
      row="group"
      source={source}
      name={texts.galleryFilterGroupsTitle}
      icon={Group}
      options={offered.map(({ id }) => id)}
      chosen={filter.groups.map(({ id }) => id)}
      textOf={nameOf}
      openingAnalytics={{
        'Group Model': formatFilterValuesForAnalytics(
          filter.groups.map(({ devices }) => `[${modelsOf(devices).join(', ')}]`),
        ),
      }}
      onChange={chosen => onChange({ ...filter, groups: offered.filter(({ id }) => chosen.includes(id)) })}
    />
  )
}

/** Shown instead of a filter whose options are missing. A tap loads them again. */
function MissingFilterOptions({ name, icon }: { readonly name: string; readonly icon: IconComponent }) {
  // The row stands in for cameras as well as groups and isn't told which of them is missing, so it
  // watches and reloads both requests.
  const { request: devices } = useDependency(CamerasBloc)
  const { request: groups } = useDependency(CamerasGroupUseCase)
  // The array calls both hooks on every render, and `some` only looks at their results. Calling
  // the hook inside `some` would skip the second one as soon as the first is loading, which breaks
  // React's rule of a fixed hook order.
  const isLoading = [useServerData(devices), useServerData(groups)].some(({ status }) => status === 'loading')
  const reload = () => {
    void devices.reload()
    void groups.reload()
  }
  return (
    <SettingRow
      name={name}
      value={isLoading ? undefined : texts.notLoaded}
      lead={<Icon of={icon} />}
      isWaiting={isLoading}
      onOpen={reload}
    />
  )
}

/** Returns a function that finds the models of cameras, for the analytics events of the heat map. */
function useModelsOf() {
  // The records are read when the returned function is called, not observed, so a change in them
  // doesn't render the row again.
  const { cameras } = useDependency(LocalCamerasUseCase)
  // An id without a known camera adds nothing, because `flatMap` flattens the empty list away:
  // three ids of which one is unknown give two models. Before the records exist, the result is
  // empty. Cameras of the same model give repeated entries.
  return (ids: readonly string[]) =>
    ids.flatMap(id => cameras.records.value?.find(camera => camera.id === id)?.modelName ?? [])
}

/** Chips for the tags of the user's media. The row opens a page with all tags. */
function Tags({ filter, source, onChange }: SectionProps) {
  const router = useRouter()
  const analytics = useDependency(AnalyticsUseCase)
  const available = useServerData(useDependency(TagsUseCase).tags)
  // Selected tags are added to the user's own, so that a selected tag always has a chip to switch
  // it off, even before the tags are loaded. The set drops duplicates and keeps the first
  // position: deer, fox from the user and fox, owl from the filter give deer, fox, owl.
  const offered = [...new Set([...(available.data?.user ?? []), ...filter.tags])]
  const open = async () => {
    trackFilterRowInteraction(analytics, source, 'tags', '', getTagFilterAnalyticsProperties(filter.tags))
    const tags = await router.push(tagFilterRoute, { tags: filter.tags, source })
    // Without a result the filter stays unchanged. An empty list is a result too, since arrays are
    // truthy, and it clears the tags.
    if (tags) onChange({ ...filter, tags })
  }
  // Used by the chips, which apply at once. Switching a tag on appends it to the selection, and
  // switching off the last one leaves an empty list, for which the row shows the text for all.
  const choose = (tags: readonly string[]) => {
    trackFilterRowInteraction(analytics, source, 'tagsPage', 'Save', getTagFilterAnalyticsProperties(tags))
    onChange({ ...filter, tags })
  }
  const textOf = (tag: string) => getTagLabelAndColors(tag).label
  return (
    <div>
      <SettingRow
        name={texts.tags}
        value={
          filter.tags.length > 0 ? <SelectedFilterOptionsSummary options={filter.tags} textOf={textOf} /> : texts.all
        }
        lead={<Icon of={Tag} />}
        testId="filter_tags"
        onOpen={() => void open()}
      />
      {offered.length === 0 && available.status === 'loading' && <QuickFilterChipsSkeleton />}
      {offered.length > 0 && (
        <QuickFilterChips name={texts.tags}>
          {offered.map(tag => (
            <ChoiceChip
              key={tag}
              label={textOf(tag)}
              isOn={filter.tags.includes(tag)}
              onChange={isOn => choose(isOn ? [...filter.tags, tag] : filter.tags.filter(each => each !== tag))}
            />
          ))}
        </QuickFilterChips>
      )}
    </div>
  )
}

function Temperature({ filter, source, onChange }: SectionProps) {
  // The unit only affects what the user sees and types. The filter's values and the bounds stay in
  // the stored unit, so changing the unit doesn't change the filter.
  const [unit] = useStoredPreference(measurementUnit)
  return (
    <RangeFilterWidget
      row="temperature"
      source={source}
      name={texts.filterTemperature}
      icon={Thermometer}
      formatter={new TemperatureFormatter(unit)}
      range={{ from: filter.temperatureFrom, to: filter.temperatureTo }}
      bounds={{ from: unrestrictedGalleryFilter.temperatureFrom, to: unrestrictedGalleryFilter.temperatureTo }}
      onChange={({ from, to }) => onChange({ ...filter, temperatureFrom: from, temperatureTo: to })}
    />
  )
}

const moonPhases = { type: 'MoonPhase', onMap: 'Moon Phase', all: MoonPhase.members }

/**
 * Unlike cameras, an unrestricted moon phase isn't kept as an empty list. `MultipleChoiceFilter`
 * treats none and all alike and reports both as an empty list, so `orAll` has to put the
 * unrestricted value back.
 */
function MoonPhases({ filter, source, onChange }: SectionProps) {
  return (
    <MultipleChoiceFilter
      row="moonPhase"
      source={source}
      name={texts.moonPhaseTitle}
      icon={Moon}
      options={MoonPhase.members}
      chosen={filter.moonPhase}
      textOf={phase => weatherValueTexts.moonPhase[phase]}
      leadOf={phase => <Icon of={moonIcons[phase]} />}
      marksOf={phase => [{ icon: moonIcons[phase] }]}
      analyticsOf={phases => getMultiValueFilterAnalyticsProperties(moonPhases, phases, MoonPhase.toWire)}
      onChange={chosen => onChange({ ...filter, moonPhase: orAll(chosen, unrestrictedGalleryFilter.moonPhase) })}
    />
  )
}

/**
 * Replaces the empty list that stands for no restriction with the full value. For example, ticking
 * every pressure tendency reports [] and stores the unrestricted list again, while ticking one
 * stores just that one. Without this step the field would differ from the unrestricted filter. The
 * comma in `<T,>` keeps the parser from reading it as a JSX tag.
 */
const orAll = <T,>(chosen: readonly T[], all: readonly T[]): readonly T[] => (chosen.length > 0 ? chosen : all)

/**
 * Keyed by plain strings, so a lookup can miss. `Weather` then falls back to the gauge icon.
 */
const tendencyIcons: Readonly<Record<string, IconComponent>> = {
  rising: TrendingUp,
  steady: MoveRight,
  falling: TrendingDown,
}

const windDirections = { type: 'WindDirection', onMap: 'Wind Direction', all: windDirectionValues }
const pressureTendencies = {
  type: 'PressureTendency',
  onMap: 'Pressure',
  all: unrestrictedGalleryFilter.pressureTendencies,
}

/**
 * Returns the name of a wind direction for analytics events. `ImageDirection` and `windDirectionValues` contain the
 * same directions in the same order.
 */
const nameOfDirection = (direction: WindDirection) =>
  ImageDirection.toWire(ImageDirection.members[windDirectionValues.indexOf(direction)] ?? 'unknown')

/**
 * One filter kind that gives four rows: wind speed, wind direction, pressure and pressure
 * tendency. The two ranges store a pair of numbers each, and the two choices go through `orAll`.
 * Of the four, only the wind directions also have chips, where an arrow with the short name takes
 * the place of the long one.
 */
function Weather({ filter, source, onChange }: SectionProps) {
  const [unit] = useStoredPreference(measurementUnit)
  return (
    <>
      <RangeFilterWidget
        row="wind"
        source={source}
        name={texts.filterWindSpeed}
        icon={Wind}
        formatter={new WindFormatter(unit)}
        range={{ from: filter.windRangeFrom, to: filter.windRangeTo }}
        bounds={{ from: unrestrictedGalleryFilter.windRangeFrom, to: unrestrictedGalleryFilter.windRangeTo }}
        onChange={({ from, to }) => onChange({ ...filter, windRangeFrom: from, windRangeTo: to })}
      />
      <MultipleChoiceFilter
        row="windDirections"
        source={source}
        name={texts.filterWindDirection}
        icon={Compass}
        options={windDirectionValues}
        chosen={filter.windDirections}
        textOf={direction => compassDirectionTexts[direction].long}
        leadOf={direction => (
          <span style={{ rotate: `${getWindArrowDegrees(direction)}deg` }}>
            <Icon of={ArrowDown} />
          </span>
        )}
        marksOf={direction => [
          { icon: ArrowDown, text: compassDirectionTexts[direction].short, turn: getWindArrowDegrees(direction) },
        ]}
        hasQuickOptions
        analyticsOf={directions => getMultiValueFilterAnalyticsProperties(windDirections, directions, nameOfDirection)}
        onChange={chosen =>
          onChange({ ...filter, windDirections: orAll(chosen, unrestrictedGalleryFilter.windDirections) })
        }
      />
      <RangeFilterWidget
        row="pressure"
        source={source}
        name={texts.filterBarometer}
        icon={Gauge}
        formatter={new PressureFormatter(unit, 2)}
        range={{ from: filter.pressureRangeFrom, to: filter.pressureRangeTo }}
        bounds={{ from: unrestrictedGalleryFilter.pressureRangeFrom, to: unrestrictedGalleryFilter.pressureRangeTo }}
        onChange={({ from, to }) => onChange({ ...filter, pressureRangeFrom: from, pressureRangeTo: to })}
      />
      <MultipleChoiceFilter
        row="pressureTendencies"
        source={source}
        name={texts.filterPressureTendency}
        icon={Activity}
        options={unrestrictedGalleryFilter.pressureTendencies}
        chosen={filter.pressureTendencies}
        textOf={tendency => weatherValueTexts.pressureTendency[tendency]}
        leadOf={tendency => <Icon of={tendencyIcons[tendency] ?? Gauge} />}
        analyticsOf={tendencies => getMultiValueFilterAnalyticsProperties(pressureTendencies, tendencies)}
        onChange={chosen =>
          onChange({ ...filter, pressureTendencies: orAll(chosen, unrestrictedGalleryFilter.pressureTendencies) })
        }
      />
    </>
  )
}

interface SwitchProps extends SectionProps {
  /**
   * Five fields are on with `true`. `detectedObjects` isn't a plain on/off field, so its row
   * passes 'nothing' as `on`.
   */
  readonly field: 'onlyVideo' | 'onlyFavorites' | 'onlyHq' | 'only4kHqPhotos' | 'onlyOnDemand' | 'detectedObjects'
  /** The field's value if the switch is on. */
  readonly on?: true | 'nothing'
  readonly name: string
  readonly icon: IconComponent
}

function Switch({ field, on = true, name, icon, filter, source, onChange }: SwitchProps) {
  const analytics = useDependency(AnalyticsUseCase)
  const change = (isOn: boolean) => {
    trackFilterSwitchToggle(analytics, source, field, isOn)
    // Switching off restores the field's unrestricted value instead of writing `false`, which
    // wouldn't suit `detectedObjects`. The computed key replaces just this one field.
    onChange({ ...filter, [field]: isOn ? on : unrestrictedGalleryFilter[field] })
  }
  // Compares with `on` instead of testing for a truthy value, so `detectedObjects` counts as on
  // only if it's exactly 'nothing'.
  return <CheckboxRow label={name} lead={<Icon of={icon} />} isOn={filter[field] === on} onChange={change} />
}
