import * as z from 'zod/mini'
import { createOptionalSchema, createSchemaWithFallback, roundedDownNumberSchema } from '../json_schemas'
import { formatSightingDateTimeAsIso, SightingDateTime } from './sighting_date_time'

const profile = {
  deerProfileId: roundedDownNumberSchema,
  name: z.string(),
  dateLastSeen: createOptionalSchema(SightingDateTime),
  harvested: createSchemaWithFallback(z.boolean(), false),
  isArchived: createSchemaWithFallback(z.boolean(), false),
  avatarUrl: createOptionalSchema(z.string()),
}

/** A deer profile as the list contains it, without details. */
export const DeerProfile = z.object(profile)
export type DeerProfile = Readonly<z.infer<typeof DeerProfile>>

export const DeerDetailedProfile = z.object({
  ...profile,
  dateFirstSeen: createOptionalSchema(SightingDateTime),
  estimatedAge: createOptionalSchema(z.number()),
  estimatedScore: createOptionalSchema(z.number()),
  huntingProperty: createSchemaWithFallback(z.string(), ''),
  summary: createSchemaWithFallback(z.string(), ''),
  lastDetectedLocation: createOptionalSchema(
    z.object({ latitude: createOptionalSchema(z.number()), longitude: createOptionalSchema(z.number()) }),
  ),
})
export type DeerDetailedProfile = Readonly<z.infer<typeof DeerDetailedProfile>>

/** The editable part of a profile, and fields that have to be sent back unchanged. */
export interface DeerProfileModificationData {
  readonly name: string
  readonly dateFirstSeen: SightingDateTime
  readonly dateLastSeen: SightingDateTime
  readonly estimatedAge: number | undefined
  readonly estimatedScore: number | undefined
  readonly huntingProperty: string
  readonly summary: string
  readonly harvested: boolean
  readonly latitude: number | undefined
  readonly longitude: number | undefined
}

/**
 * Returns the editable part of a profile. Without a profile, returns the data for a new deer that was first seen now.
 */
export function getEditableFieldsOfDeerProfile(
  profile: DeerDetailedProfile | undefined,
  now: SightingDateTime,
): DeerProfileModificationData {
  return {
    name: profile?.name ?? '',
    dateFirstSeen: profile?.dateFirstSeen ?? now,
    dateLastSeen: profile?.dateLastSeen ?? now,
    estimatedAge: profile?.estimatedAge,
    estimatedScore: profile?.estimatedScore,
    huntingProperty: profile?.huntingProperty ?? '',
    summary: profile?.summary ?? '',
    harvested: profile?.harvested ?? false,
    latitude: profile?.lastDetectedLocation?.latitude,
    longitude: profile?.lastDetectedLocation?.longitude,
  }
}

export function serializeEditableDeerProfileFields(data: DeerProfileModificationData) {
  return {
    name: data.name,
    dateFirstSeen: formatSightingDateTimeAsIso(data.dateFirstSeen),
    dateLastSeen: formatSightingDateTimeAsIso(data.dateLastSeen),
    estimatedAge: data.estimatedAge ?? null,
    estimatedScore: data.estimatedScore ?? null,
    huntingProperty: data.huntingProperty,
    summary: data.summary,
    harvested: data.harvested,
    latitude: data.latitude ?? null,
    longitude: data.longitude ?? null,
  }
}
