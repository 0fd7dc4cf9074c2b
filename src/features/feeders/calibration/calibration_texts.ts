import { defineTexts } from '../../../kernel/texts'

export const feederCalibrationTexts = defineTexts({
  next: 'Next',
  stepOf: (step: number, count: number) => `Step ${step} of ${count}`,

  calibration: 'Calibration',
  preparation: {
    title: 'Calibrate your feeder',
    why: 'This lets the app show how much feed is left. It takes a few minutes at the feeder.',
    battery: 'Its battery is in and charged.',
    hopper: 'The hopper is empty and its lid is on.',
    feed: 'You have enough feed with you to fill it.',
  },
  recalibration: {
    title: 'Calibrate again',
    why: 'For a hopper of another size, or when the level looks wrong.',
    notEmpty: 'My hopper isn’t empty',
  },
  hopperSize: { title: 'How much does it hold?', text: 'The weight of the feed in a full hopper.', unit: 'lb' },
  emptyLevel: {
    title: 'Measure the empty hopper',
    text: 'Close the lid and step back. This takes about a minute.',
    action: 'Measure empty hopper',
    failed: 'Nothing was measured. Check that the hopper is empty and its lid is closed.',
    waiting: 'Measuring the empty hopper',
  },
  fillHopper: {
    title: 'Fill the hopper',
    text: 'Fill it to the brim. Then choose what’s in it.',
    feedType: 'Feed',
    settingsFailed: 'The feed type didn’t load.',
    feedTypeHint: 'Your feeder measures best when it knows its feed.',
  },
  fullLevel: {
    title: 'Measure the full hopper',
    text: 'Close the lid and step back. This takes about a minute.',
    action: 'Measure full hopper',
    failed: 'Nothing was measured. Check that the hopper is full and its lid is closed.',
    tooClose: 'The full hopper looks barely fuller than the empty one. Fill it to the brim.',
    waiting: 'Measuring the full hopper',
  },
  keepClosed: 'Keep the lid closed.',
  notStarted: (name: string) => `${name} didn’t start measuring. Try again.`,
  connectionLost: 'No connection right now. Your feeder keeps measuring.',
  sameLevels: {
    title: 'The levels don’t match',
    text: 'Full and empty look the same. Empty the hopper and start with the empty level again.',
  },
  secondFailure: {
    title: 'It still doesn’t work',
    text: 'Check the battery and the sensor under the lid. Support can help.',
    email: 'Email Support',
    later: 'Try again later',
    noEmailClient: (address: string) => `No email app has opened. Write to ${address}.`,
  },
  successful: (name: string) => `${name} is calibrated.`,
  failedRecalibration: {
    title: 'Not calibrated again',
    text: 'Your feeder keeps its old levels. Calibrate it again when you have time.',
  },
  failedCalibration: {
    title: 'Not calibrated',
    text: 'The full hopper couldn’t be measured. Start again with the empty level.',
  },

  refill: {
    title: 'Refill',
    text: 'Fill the hopper to the brim and close the lid. Then your feeder measures it.',
    action: 'Measure feed level',
    waiting: 'Measuring the feed level',
    stop: {
      title: 'Stop measuring?',
      message: (name: string) => `${name} will still show its old feed level, as if it hadn’t been refilled.`,
      action: 'Stop',
      decline: 'Keep measuring',
    },
    done: (name: string) => `${name} has measured its feed.`,
    failed: (name: string) => `${name} couldn’t measure its feed. Close the lid, then try again.`,
  },

  sync: {
    question: 'Turn on quick connect?',
    message: (name: string) => `${name} has to stay reachable for this. Its battery runs down sooner.`,
    action: 'Turn on',
    title: 'Getting ready',
    waiting: (name: string) => `${name} turns on quick connect at its next sync. That can take a while.`,
    meanwhile: {
      feeding: 'You can leave this page and feed later.',
      refill: 'You can fill the hopper in the meantime.',
      // The calibration starts by measuring the empty hopper.
      calibration: 'Leave the hopper empty until then.',
    },
    failed: (name: string) => `Quick connect isn’t on yet for ${name}. Try again.`,
  },
})
