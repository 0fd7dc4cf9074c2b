import * as z from 'zod/mini'
import {
  createOptionalSchema,
  createRequiredEnumSchema,
  createSchemaWithFallback,
  defineServerEnum,
  roundedDownNumberSchema,
} from '../json_schemas'
import { SunPosition } from './dawn_or_dusk'

export const FeedingSpeed = defineServerEnum({ low: 'Slow', mid: 'Medium', high: 'Fast' })
export type FeedingSpeed = (typeof FeedingSpeed.members)[number]

/**
 * A speed that this version of the app doesn't know. Contains the server's name for it, so that the speed stays the same
 * when the user changes or duplicates the feeding time.
 */
const UnknownFeedingSpeed = z.object({ serverName: z.string() })

export const FeedingDay = defineServerEnum({
  sunday: 'Sunday',
  monday: 'Monday',
  tuesday: 'Tuesday',
  wednesday: 'Wednesday',
  thursday: 'Thursday',
  friday: 'Friday',
  saturday: 'Saturday',
})
export type FeedingDay = (typeof FeedingDay.members)[number]

/** Day of the week, from 1 for Monday to 7 for Sunday. */
export const getIsoWeekdayNumber = (day: FeedingDay): number => FeedingDay.members.indexOf(day) || 7

const TimeSlotFields = z.object({
  /** Assigned by the server. Undefined for a new feeding time. */
  id: createOptionalSchema(z.string()),
  hours: createOptionalSchema(roundedDownNumberSchema),
  minutes: createOptionalSchema(roundedDownNumberSchema),
  /** Sunrise or sunset, instead of a time of day. */
  sunPosition: createOptionalSchema(createRequiredEnumSchema(SunPosition)),
  /** How long the feeder dispenses, in seconds. */
  duration: createSchemaWithFallback(roundedDownNumberSchema, 0),
  speed: z.pipe(
    z.union([z.string(), UnknownFeedingSpeed]),
    z.transform(speed => (typeof speed === 'string' ? (FeedingSpeed.fromWire(speed) ?? { serverName: speed }) : speed)),
  ),
  days: z.array(z.string()),
  unknownDays: z.optional(z.array(z.string())),
  isEnabled: createSchemaWithFallback(z.boolean(), true),
})

/**
 * A feeding time of a program, in the local time of each feeder. The schema also accepts its own result, since the app
 * stores the programs.
 */
export const FeederProgramTimeSlot = z.pipe(
  TimeSlotFields,
  z.transform(({ days: dayNames, unknownDays: unknownNames = [], ...slot }) => {
    const serverNames = [...dayNames, ...unknownNames]
    const days: readonly FeedingDay[] = serverNames.flatMap(name => FeedingDay.fromWire(name) ?? [])
    const unknownDays = serverNames.filter(name => !FeedingDay.fromWire(name))
    return {
      ...slot,
      days,
      /** Days that this version of the app doesn't know, by the server's names. They stay the same, like unknown speeds. */
      ...(unknownDays.length > 0 && { unknownDays }),
    }
  }),
)
export type FeederProgramTimeSlot = Readonly<z.infer<typeof FeederProgramTimeSlot>>

/** Sends all keys, with null for missing values: omitted ones would keep their old value on the server. */
export const serializeFeederTimeSlot = (slot: FeederProgramTimeSlot) => ({
  id: slot.id ?? null,
  hours: slot.hours ?? null,
  minutes: slot.minutes ?? null,
  duration: slot.duration,
  sunPosition: slot.sunPosition ? SunPosition.toWire(slot.sunPosition) : null,
  speed: typeof slot.speed === 'string' ? FeedingSpeed.toWire(slot.speed) : slot.speed.serverName,
  days: [...slot.days.map(FeedingDay.toWire), ...(slot.unknownDays ?? [])],
  isEnabled: slot.isEnabled,
})

/** The start of a feeding time: a time of day, or dawn or dusk. */
export const getFeedingStart = ({ hours, minutes, sunPosition }: FeederProgramTimeSlot) => ({
  hours,
  minutes,
  sunPosition,
})

/** A feeder that a program is assigned to, and its color in the calendar. */
const FeederModelColored = z.object({
  /** The feeder's cloud ID. */
  feederId: roundedDownNumberSchema,
  /** The ID of the program's owner, if the feeder belongs to somebody else. */
  foreignUserId: createOptionalSchema(roundedDownNumberSchema),
  /** "0x" and eight hexadecimal digits, beginning with the opacity. */
  color: createSchemaWithFallback(z.string(), ''),
  /** Whether the feeder follows the program. */
  isActive: createSchemaWithFallback(z.boolean(), true),
})

/** A feeding program: feeding times, and the feeders it is assigned to. */
export const FeederProgramModel = z.object({
  id: roundedDownNumberSchema,
  name: z.string(),
  timeSlots: z.readonly(z.array(FeederProgramTimeSlot)),
  feeders: z.readonly(z.array(FeederModelColored)),
})
export type FeederProgramModel = Readonly<z.infer<typeof FeederProgramModel>>

/** All feedings of one program and one feeder on one day, past or planned. */
export const FeederProgramStatus = z.object({
  feederId: roundedDownNumberSchema,
  /** Undefined if the program was deleted. */
  programId: createOptionalSchema(roundedDownNumberSchema),
  color: z.string(),
  /** ISO string in the feeder's local time. */
  day: z.string(),
  isFinished: z.boolean(),
})
export type FeederProgramStatus = Readonly<z.infer<typeof FeederProgramStatus>>
