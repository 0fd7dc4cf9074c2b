import * as z from 'zod/mini'
import { optional, whole, withDefault } from '../json'
import { SightingTime, writeSighting } from './sighting_time'

const profile = {
  deerProfileId: whole,
  name: z.string(),
  dateLastSeen: optional(SightingTime),
  harvested: withDefault(z.boolean(), false),
  isArchived: withDefault(z.boolean(), false),
  avatarUrl: optional(z.string()),
}

/** A deer that the user follows, as the list of all has it. */
export const DeerProfile = z.object(profile)
export type DeerProfile = Readonly<z.infer<typeof DeerProfile>>

/** All that the user has noted of a deer. */
export const DeerDetailedProfile = z.object({
  ...profile,
  dateFirstSeen: optional(SightingTime),
  estimatedAge: optional(z.number()),
  estimatedScore: optional(z.number()),
  huntingProperty: withDefault(z.string(), ''),
  summary: withDefault(z.string(), ''),
  lastDetectedLocation: optional(z.object({ latitude: optional(z.number()), longitude: optional(z.number()) })),
})
export type DeerDetailedProfile = Readonly<z.infer<typeof DeerDetailedProfile>>

/** What the user can write into a profile, and what must not get lost when they do. */
export interface DeerProfileModificationData {
  readonly name: string
  readonly dateFirstSeen: SightingTime
  readonly dateLastSeen: SightingTime
  readonly estimatedAge: number | undefined
  readonly estimatedScore: number | undefined
  readonly huntingProperty: string
  readonly summary: string
  readonly harvested: boolean
  readonly latitude: number | undefined
  readonly longitude: number | undefined
}

/** Without a profile, that of a deer that was just seen for the first time. */
export function modificationOf(
  profile: DeerDetailedProfile | undefined,
  now: SightingTime,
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

export function modificationToJson(data: DeerProfileModificationData) {
  return {
    name: data.name,
    dateFirstSeen: writeSighting(data.dateFirstSeen),
    dateLastSeen: writeSighting(data.dateLastSeen),
    estimatedAge: data.estimatedAge ?? null,
    estimatedScore: data.estimatedScore ?? null,
    huntingProperty: data.huntingProperty,
    summary: data.summary,
    harvested: data.harvested,
    latitude: data.latitude ?? null,
    longitude: data.longitude ?? null,
  }
}
