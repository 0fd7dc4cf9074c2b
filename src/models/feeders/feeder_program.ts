import * as z from 'zod/mini'
import { optional, requiredMember, whole, wireEnum, withDefault } from '../json'

export const SunPosition = wireEnum({ dawn: 'Dawn', dusk: 'Dusk' })
export type SunPosition = (typeof SunPosition.members)[number]

/** How fast a feeder throws. */
export const FeedingSpeed = wireEnum({ low: 'Slow', mid: 'Medium', high: 'Fast' })
export type FeedingSpeed = (typeof FeedingSpeed.members)[number]

export const FeedingDay = wireEnum({
  sunday: 'Sunday',
  monday: 'Monday',
  tuesday: 'Tuesday',
  wednesday: 'Wednesday',
  thursday: 'Thursday',
  friday: 'Friday',
  saturday: 'Saturday',
})
export type FeedingDay = (typeof FeedingDay.members)[number]

/** 1 for Monday to 7 for Sunday, as calendars count. */
export const dayOfWeekOf = (day: FeedingDay): number => FeedingDay.members.indexOf(day) || 7

/** One feeding time of a program, by the clock of whichever feeder it runs on. */
export const FeederProgramTimeSlot = z.object({
  /** The cloud's. Missing until it has the feeding time. */
  id: optional(z.string()),
  hours: optional(whole),
  minutes: optional(whole),
  /** In place of a time by the clock. */
  sunPosition: optional(requiredMember(SunPosition)),
  /** In seconds. */
  duration: withDefault(whole, 0),
  speed: requiredMember(FeedingSpeed),
  days: z.readonly(z.array(requiredMember(FeedingDay))),
  isEnabled: z.boolean(),
})
export type FeederProgramTimeSlot = Readonly<z.infer<typeof FeederProgramTimeSlot>>

/** Every key is told: what a feeding time no longer has must not stay in the cloud. */
export const timeSlotToJson = (slot: FeederProgramTimeSlot) => ({
  id: slot.id ?? null,
  hours: slot.hours ?? null,
  minutes: slot.minutes ?? null,
  duration: slot.duration,
  sunPosition: slot.sunPosition ? SunPosition.toWire(slot.sunPosition) : null,
  speed: FeedingSpeed.toWire(slot.speed),
  days: slot.days.map(FeedingDay.toWire),
  isEnabled: slot.isEnabled,
})

/** A feeder that a program was given to, and the colour of its dots. */
export const FeederModelColored = z.object({
  /** The feeder's cloud id. */
  feederId: whole,
  /** Whose feeder it is, when it isn't the program's owner's. */
  foreignUserId: optional(whole),
  /** "0x" and eight hex digits, the transparency first. */
  color: z.string(),
  /** Only then it feeds by the program. */
  isActive: z.boolean(),
})
export type FeederModelColored = Readonly<z.infer<typeof FeederModelColored>>

/** Feeding times that belong together, and the feeders that feed by them. */
export const FeederProgramModel = z.object({
  id: whole,
  name: z.string(),
  timeSlots: z.readonly(z.array(FeederProgramTimeSlot)),
  feeders: z.readonly(z.array(FeederModelColored)),
})
export type FeederProgramModel = Readonly<z.infer<typeof FeederProgramModel>>

/** What came of a program on one day of a feeder, or is still to come. */
export const FeederProgramStatus = z.object({
  feederId: whole,
  /** Missing when the program has been deleted since. */
  programId: optional(whole),
  color: z.string(),
  /** ISO text by the feeder's clock. */
  day: z.string(),
  isFinished: z.boolean(),
})
export type FeederProgramStatus = Readonly<z.infer<typeof FeederProgramStatus>>
