import { defineTexts, plural } from '../../kernel/texts'

export const feederTexts = defineTexts({
  line: {
    requested: 'Asked to feed',
    feeding: 'Feeding…',
    measuring: 'Measuring…',
    gettingReady: 'Getting ready',
    updating: 'Updating its firmware',
    updateFirst: 'Update its firmware, then calibrate',
    calibrate: 'Calibrate to see the level',
    jammed: 'Its motor is jammed',
  },
  week: (name: string) => `This week of ${name}`,
  thisWeek: 'This week',
  showMonth: 'Show the month',
  showWeek: 'Show this week only',
  previous: 'Previous month',
  next: 'Next month',
  today: (date: string) => `${date}, today`,
  unknown: 'not known yet',
  nothing: 'no program is on',
  noFeeding: 'no feeding',
  done: (count: number) => plural(count, 'program has fed', 'programs have fed'),
  open: (count: number) => plural(count, 'program still feeds', 'programs still feed'),
})
