import * as z from 'zod/mini'
import { reportWarning } from '../../kernel/error_reporting'
import { CameraGroupModel, serializeCameraGroup } from '../camera/camera_group_model'
import { createLenientListSchema, createSchemaWithFallback, parseObjectWithSchema } from '../json_schemas'
import { type FilterModel, unrestrictedGalleryFilter } from './filter_model'
import { MoonPhase, PressureTendency } from './gallery_item_model'
import { windDirectionValues } from './wind_direction'

export interface SavedFilterPresetModel {
  readonly id: string
  readonly name: string
  readonly filter: FilterModel
  readonly createdAt: Temporal.Instant
}

export type StoredFilterPreset = Readonly<Record<string, unknown>>

/** Returns a schema that parses strings with `read`. Invalid values become undefined. */
function textAs<T>(read: (text: string) => T) {
  return z.pipe(
    z.optional(z.unknown()),
    z.transform((text): T | undefined => {
      try {
        return typeof text === 'string' ? read(text) : undefined
      } catch {
        return undefined
      }
    }),
  )
}

/** Parses a time of day that was stored without leading zeros: "7:5" for 7:05. */
const TimeOfDay = textAs(text => {
  const [hour, minute, ...more] = text.split(':').map(Number)
  if (more.length > 0) throw new RangeError(text)
  return Temporal.PlainTime.from({ hour, minute } as Temporal.PlainTimeLike, { overflow: 'reject' })
})
const Day = textAs(text => Temporal.PlainDateTime.from(text))

/**
 * Schema for a selection from a list. In JSON, the selection is an object that has a boolean for each possible value.
 */
function choiceOf<T extends string>(name: string, members: readonly T[], byDefault: readonly T[]) {
  return z.pipe(
    z.catch(z.optional(z.record(z.string(), z.unknown())), undefined),
    z.transform((stored): readonly T[] => {
      if (!stored) return byDefault
      const unknownKeys = Object.keys(stored).filter(key => !members.some(member => member === key))
      for (const key of unknownKeys) reportWarning(`[FilterSerializer] Unknown ${name} key: ${key} — skipping`)
      return members.filter(member => stored[member] === true)
    }),
  )
}

const toChoiceJson = <T extends string>(all: readonly T[], chosen: readonly T[]) =>
  Object.fromEntries(all.map(member => [member, chosen.includes(member)]))

const bound = (name: keyof FilterModel) =>
  createSchemaWithFallback(z.number(), unrestrictedGalleryFilter[name] as number)
const flag = createSchemaWithFallback(z.boolean(), false)

const FilterCamera = z.object({ id: z.string(), name: z.string(), isForeign: flag })

/** A filter as it's stored on the phone. Missing fields mean no restriction. */
const StoredFilter = z.object({
  startTime: TimeOfDay,
  endTime: TimeOfDay,
  startDate: Day,
  endDate: Day,
  temperatureFrom: bound('temperatureFrom'),
  temperatureTo: bound('temperatureTo'),
  windRangeFrom: bound('windRangeFrom'),
  windRangeTo: bound('windRangeTo'),
  pressureRangeFrom: bound('pressureRangeFrom'),
  pressureRangeTo: bound('pressureRangeTo'),
  moonPhase: choiceOf('MoonPhase', MoonPhase.members, unrestrictedGalleryFilter.moonPhase),
  windDirections: choiceOf('WindDirection', windDirectionValues, unrestrictedGalleryFilter.windDirections),
  pressureTendencies: choiceOf(
    'PressureTendency',
    PressureTendency.members,
    unrestrictedGalleryFilter.pressureTendencies,
  ),
  tags: createSchemaWithFallback(z.array(z.string()), []),
  cameras: createLenientListSchema(FilterCamera, 'camera of a saved filter'),
  groups: createLenientListSchema(CameraGroupModel, 'group of a saved filter'),
  onlyFavorites: flag,
  onlyHq: flag,
  onlyOnDemand: flag,
  onlyVideo: flag,
  only4kHqPhotos: flag,
  detectedObjects: createSchemaWithFallback(z.enum(['all', 'nothing']), 'all'),
})

const StoredPresetModel = z.object({
  id: z.string(),
  name: z.string(),
  filter: StoredFilter,
  createdAt: z.pipe(
    textAs(text => Temporal.Instant.from(text)),
    z.transform(time => time ?? Temporal.Now.instant()),
  ),
})

export const parseStoredFilterPreset = (stored: StoredFilterPreset): SavedFilterPresetModel | undefined =>
  parseObjectWithSchema(StoredPresetModel, stored, 'saved filter')?.data

export const serializeFilterPreset = ({ id, name, filter, createdAt }: SavedFilterPresetModel): StoredFilterPreset => ({
  id,
  name,
  filter: {
    startTime: timeText(filter.startTime),
    endTime: timeText(filter.endTime),
    startDate: filter.startDate?.toString(),
    endDate: filter.endDate?.toString(),
    temperatureFrom: filter.temperatureFrom,
    temperatureTo: filter.temperatureTo,
    windRangeFrom: filter.windRangeFrom,
    windRangeTo: filter.windRangeTo,
    pressureRangeFrom: filter.pressureRangeFrom,
    pressureRangeTo: filter.pressureRangeTo,
    moonPhase: toChoiceJson(unrestrictedGalleryFilter.moonPhase, filter.moonPhase),
    windDirections: toChoiceJson(unrestrictedGalleryFilter.windDirections, filter.windDirections),
    pressureTendencies: toChoiceJson(unrestrictedGalleryFilter.pressureTendencies, filter.pressureTendencies),
    tags: filter.tags,
    cameras: filter.cameras.map(({ id, name, isForeign }) => ({ id, name, isForeign })),
    groups: filter.groups.map(serializeCameraGroup),
    onlyFavorites: filter.onlyFavorites,
    onlyHq: filter.onlyHq,
    onlyOnDemand: filter.onlyOnDemand,
    onlyVideo: filter.onlyVideo,
    only4kHqPhotos: filter.only4kHqPhotos,
    detectedObjects: filter.detectedObjects,
  },
  createdAt: createdAt.toString(),
})

const timeText = (time: Temporal.PlainTime | undefined) => time && `${time.hour}:${time.minute}`

const mostLetters = 25

/** Why a name can't be used for a saved filter. Upper and lower case count as the same. */
export function getSavedFilterNameProblem(
  name: string,
  others: readonly SavedFilterPresetModel[],
): 'empty' | 'tooLong' | 'taken' | undefined {
  const trimmedName = name.trim()
  if (trimmedName === '') return 'empty'
  if (trimmedName.length > mostLetters) return 'tooLong'
  const isTaken = others.some(other => other.name.toLowerCase() === trimmedName.toLowerCase())
  return isTaken ? 'taken' : undefined
}
