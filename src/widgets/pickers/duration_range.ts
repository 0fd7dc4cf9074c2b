/** The numbers that a wheel offers, both ends included. */
export interface WheelRange {
  readonly first: number
  readonly last: number
}

/** A length of time between two bounds, all in whole seconds, as a wheel of minutes and one of seconds show it. */
export class DurationRange {
  readonly minutes: WheelRange

  constructor(
    private readonly minSeconds: number,
    private readonly maxSeconds: number,
  ) {
    this.minutes = { first: Math.floor(minSeconds / 60), last: Math.min(Math.floor(maxSeconds / 60), 60) }
  }

  /** The first and the last minute may have only a part of their seconds, and can be the same minute. */
  secondsOf(minute: number): WheelRange {
    return {
      first: minute === this.minutes.first ? this.minSeconds % 60 : 0,
      last: minute === Math.floor(this.maxSeconds / 60) ? this.maxSeconds % 60 : 59,
    }
  }

  /** The nearest time to this one that both wheels can show. */
  fit(minute: number, second: number): number {
    const { first, last } = this.secondsOf(minute)
    return minute * 60 + Math.min(Math.max(second, first), last)
  }

  /** A stored value may lie outside the bounds, which change with the firmware. */
  clamp(seconds: number): number {
    return Math.min(Math.max(seconds, this.minSeconds), this.maxSeconds)
  }
}
