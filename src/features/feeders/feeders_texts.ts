import { defineTexts } from '../../kernel/texts'

export const feedersTexts = defineTexts({
  feedNow: 'Feed now',
  feederDuration: 'How long',
  feederDurationDescription: 'How long the motor runs.',
  feederSpeed: 'How fast',
  feederSpeedDescription: 'The faster it spins, the wider it throws.',
  seconds: 's',
  secondsLong: 'seconds',
  hopperEmpty: 'The hopper is empty. Refill it first.',
  motorJammed: 'The motor is jammed. Free it first, or nothing will fall.',

  alerts: {
    emptyFeedLevel: {
      title: 'Hopper empty',
      message: (name: string) => `${name} has nothing left to feed. Refill it when you can.`,
      neverAgain: 'Never warn again that it’s empty',
    },
    lowFeedLevel: {
      title: 'Low on feed',
      message: (name: string) => `${name} is running low. Refill it soon.`,
      neverAgain: 'Never warn again that it’s low',
    },
  },

  usage: {
    title: 'Feed usage',
    daysLeft: (days: number) => (days === 1 ? '1 day left' : `${days} days left`),
    noProgram: 'Days left: N/A',
    estimated: 'At the pace of its programs',
    noProgramHint: 'Once a program is on, you’ll see how long the feed will last.',
    daysFailed: 'The days left didn’t load.',
    chart: 'Feed used',
    failed: 'The feed usage didn’t load',
    day: 'Day',
    total: (amount: string) => `Total: ${amount}`,
    disclaimer: 'Estimated from how long and how fast the feeder has run. The real weight depends on the feed.',
  },
})
