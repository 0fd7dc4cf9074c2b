/** The numbers that a picker wheel offers: all whole numbers from `first` to `last`. */
export interface PickerWheelRange {
  readonly first: number
  readonly last: number
}

/**
 * The shortest and the longest duration that a user can select with two wheels, one for minutes and one for seconds.
 */
export class DurationRange {
  readonly minutes: PickerWheelRange

  constructor(
    private readonly minSeconds: number,
    private readonly maxSeconds: number,
  ) {
    this.minutes = { first: Math.floor(minSeconds / 60), last: Math.min(Math.floor(maxSeconds / 60), 60) }
  }

  /** The seconds that can be selected for a minute: 0 to 59, but fewer in the first and the last minute. */
  secondsOf(minute: number): PickerWheelRange {
    return {
      first: minute === this.minutes.first ? this.minSeconds % 60 : 0,
      last: minute === Math.floor(this.maxSeconds / 60) ? this.maxSeconds % 60 : 59,
    }
  }

  /** Returns the nearest duration that both wheels can show, in seconds. */
  fit(minute: number, second: number): number {
    const { first, last } = this.secondsOf(minute)
    return minute * 60 + Math.min(Math.max(second, first), last)
  }

  /**
   * Returns the nearest duration that can be selected. A stored value may be too short or too long, since the limits
   * depend on the device's firmware.
   */
  clamp(seconds: number): number {
    return Math.min(Math.max(seconds, this.minSeconds), this.maxSeconds)
  }
}
